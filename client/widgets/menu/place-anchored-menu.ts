import { toPageRect, visibleViewportRect, type Edges } from '../overlay/viewport-rect.ts'

const MARGIN_PX = 8
const GAP_PX = 4

export interface MenuSize {
  readonly width: number
  readonly height: number
  /** The edge of the trigger that the menu is aligned with. */
  readonly align?: 'start' | 'end'
  /** Puts the menu beside the trigger, at this distance, from where it grows upwards. */
  readonly besidePx?: number
}

export interface MenuPosition {
  readonly x: number
  readonly y: number
  readonly maxHeight: number
}

/** The height of the window's title bar, which covers menus; 0 in browsers. */
const titleBarPx = () => Number.parseFloat(document.documentElement.style.getPropertyValue('--app-topbar-height')) || 0

/**
 * Puts the menu below the trigger if it fits there or there is more room than above, otherwise above. It always stays
 * inside the visible part of the page.
 */
export function placeAnchoredMenu(anchor: Edges, { width, height, align = 'end', besidePx }: MenuSize): MenuPosition {
  const at = toPageRect(anchor)
  const bounds = visibleViewportRect()

  const highest = Math.max(bounds.top, titleBarPx()) + MARGIN_PX
  const leftmost = bounds.left + MARGIN_PX
  const rightmost = Math.max(leftmost, bounds.right - width - MARGIN_PX)
  if (besidePx !== undefined) {
    const y = Math.max(highest, at.bottom - height)
    return { x: Math.min(at.right + besidePx, rightmost), y, maxHeight: bounds.bottom - y - MARGIN_PX }
  }
  const x = Math.min(Math.max(align === 'end' ? at.right - width : at.left, leftmost), rightmost)

  const below = at.bottom + GAP_PX
  const roomBelow = bounds.bottom - below - MARGIN_PX
  const roomAbove = at.top - GAP_PX - highest
  if (height <= roomBelow || roomBelow >= roomAbove) return { x, y: below, maxHeight: Math.max(0, roomBelow) }

  const y = Math.max(highest, at.top - height - GAP_PX)
  return { x, y, maxHeight: Math.max(0, at.top - GAP_PX - y) }
}

import { visibleViewportRect } from '../overlay/viewport-rect.ts'

export interface TooltipOptions {
  readonly text: string
  /** A keyboard shortcut, shown in the pixel font after the text. */
  readonly keys?: string
  readonly side?: 'top' | 'bottom' | 'right'
  /** The edge of the element that the tooltip is aligned with. */
  readonly align?: 'center' | 'end'
}

const GAP_PX = 8
const BUBBLE_LOOK =
  'pointer-events-none fixed layer-tooltip inline-flex max-w-64 items-center gap-2 rounded-inner bg-text px-2.5 py-1.5 text-xs font-semibold text-black'

/** All tooltips share one element, because only one is shown at a time. */
let bubble: HTMLElement | undefined

export function showBubble(
  id: string,
  anchor: Element,
  { text, keys, side = 'top', align = 'center' }: TooltipOptions,
) {
  hideBubble()
  bubble = document.createElement('div')
  bubble.id = id
  bubble.role = 'tooltip'
  bubble.className = BUBBLE_LOOK
  bubble.append(text)
  if (keys) {
    const cap = document.createElement('span')
    cap.className = 'pixel'
    cap.append(keys)
    bubble.append(cap)
  }
  document.body.append(bubble)

  const [at, own, bounds] = [anchor.getBoundingClientRect(), bubble.getBoundingClientRect(), visibleViewportRect()]
  const above = at.top - GAP_PX - own.height
  const below = at.bottom + GAP_PX
  const fitsBelow = below + own.height <= bounds.bottom
  const y = side === 'top' ? (above >= bounds.top ? above : below) : fitsBelow ? below : above
  const middle = at.top + (at.height - own.height) / 2
  const x =
    side === 'right' ? at.right + GAP_PX : align === 'end' ? at.right - own.width : at.left + (at.width - own.width) / 2
  const rightmost = bounds.right - own.width - GAP_PX
  bubble.style.left = `${Math.max(bounds.left + GAP_PX, Math.min(x, rightmost))}px`
  bubble.style.top = `${side === 'right' ? middle : y}px`
}

export function hideBubble() {
  bubble?.remove()
  bubble = undefined
}

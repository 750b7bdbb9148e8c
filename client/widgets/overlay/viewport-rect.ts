export type Edges = Readonly<Record<'top' | 'bottom' | 'left' | 'right', number>>

/** The visible part of the page, which is smaller while the player has zoomed in. */
export function visibleViewportRect(): Edges {
  const viewport = window.visualViewport
  if (!viewport) return { top: 0, left: 0, bottom: window.innerHeight, right: window.innerWidth }
  const { offsetTop: top, offsetLeft: left, width, height } = viewport
  return { top, left, bottom: top + height, right: left + width }
}

/**
 * Some web views measure elements from the corner of the zoomed part. This adds its distance from the corner of the
 * page.
 */
export function toPageRect(rect: Edges): Edges {
  const viewport = window.visualViewport
  if (!viewport) return rect
  const across = window.scrollX + viewport.offsetLeft - viewport.pageLeft
  const down = window.scrollY + viewport.offsetTop - viewport.pageTop
  return { top: rect.top + down, bottom: rect.bottom + down, left: rect.left + across, right: rect.right + across }
}

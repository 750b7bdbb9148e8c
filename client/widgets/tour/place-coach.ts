export interface Ring {
  left: number
  top: number
  width: number
  height: number
}

/** The least height. Long texts need more. */
export const COACH = { width: 320, height: 232 }
const RING_MARGIN = 8
/** The width of the ring's line, which is drawn around it. */
const RING_LINE = 3
const EDGE = 16
const GAP_BESIDE = 40
const GAP_ABOVE = 32

/** The ring stays inside the root, which would cut it off. */
export function ringAround(target: DOMRect, root: DOMRect): Ring {
  const left = Math.max(target.left - root.left - RING_MARGIN, RING_LINE)
  const right = Math.min(target.right - root.left + RING_MARGIN, root.width - RING_LINE)
  const top = target.top - root.top - RING_MARGIN
  return { left, top, width: right - left, height: target.height + 2 * RING_MARGIN }
}

/**
 * Places the text to the left of the ring if there is room, otherwise above it, otherwise below. Without a ring, it is
 * in the middle.
 */
export function placeCoach(root: { width: number; height: number }, ring: Ring | undefined, height = COACH.height) {
  if (!ring) return { left: (root.width - COACH.width) / 2, top: (root.height - height) / 2 }
  const edge = Math.max(0, Math.min(EDGE, (root.height - height) / 2)) // less in a low window
  const clampTop = (top: number) => Math.max(edge, Math.min(top, root.height - height - edge))
  const beside = ring.left - COACH.width - GAP_BESIDE
  if (beside >= 0) return { left: beside, top: clampTop(ring.top + ring.height / 2 - height / 2) }
  const centred = Math.max(EDGE, ring.left + ring.width / 2 - COACH.width / 2)
  const above = ring.top - height - GAP_ABOVE
  return {
    left: Math.max(0, Math.min(centred, root.width - COACH.width - EDGE)),
    top: above >= EDGE ? above : clampTop(ring.top + ring.height + GAP_ABOVE),
  }
}

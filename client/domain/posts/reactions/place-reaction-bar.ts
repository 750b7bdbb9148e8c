import type { Edges } from '../../../widgets/overlay/viewport-rect.ts'

const GAP_PX = 8

/** Centred above its button where there is room, else below; always inside the window. */
export function placeReactionBar(button: Edges, bar: { width: number; height: number }) {
  const centred = (button.left + button.right - bar.width) / 2
  const x = Math.max(GAP_PX, Math.min(centred, window.innerWidth - bar.width - GAP_PX))
  const above = button.top - bar.height - GAP_PX
  if (above >= GAP_PX) return { x, y: above }
  const lowest = window.innerHeight - bar.height - GAP_PX
  return { x, y: Math.max(GAP_PX, Math.min(button.bottom + GAP_PX, lowest)) }
}

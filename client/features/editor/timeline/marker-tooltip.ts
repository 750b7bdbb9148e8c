import { nextTick, shallowRef } from 'vue'

export interface MarkerTip {
  /** In pixels of the window. */
  x: number
  y: number
  color: string
  label: string
}

/** One tooltip for all marks of a timeline. Over a zoomed lane, `viewport` is the part of it that shows. */
export function useMarkerTooltip() {
  const tip = shallowRef<MarkerTip | null>(null)

  async function showTip({ type, currentTarget }: Event, color: string, label: string, viewport?: Element | null) {
    if (!(currentTarget instanceof Element)) return
    // A closing dialog may leave the focus here, which tells a player with a mouse nothing.
    if (type === 'focus' && !currentTarget.matches(':focus-visible')) return
    await nextTick() // a mark that takes the focus is brought into view first
    const mark = currentTarget.getBoundingClientRect()
    const { left, right } = viewport?.getBoundingClientRect() ?? mark
    const [from, to] = [Math.max(mark.left, left), Math.min(mark.right, right)]
    tip.value = { x: (from + to) / 2, y: mark.top, color, label }
  }
  const hideTip = () => (tip.value = null)

  return { tip, showTip, hideTip }
}

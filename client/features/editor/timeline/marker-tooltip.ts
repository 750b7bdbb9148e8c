import { nextTick, shallowRef } from 'vue'

export interface MarkerTip {
  /** In pixels of the window. */
  x: number
  y: number
  color: string
  label: string
}

/** The tooltip that all marks of a timeline share. If the timeline is zoomed, `viewport` is its visible part. */
export function useMarkerTooltip() {
  const tip = shallowRef<MarkerTip | null>(null)

  async function showTip({ type, currentTarget }: Event, color: string, label: string, viewport?: Element | null) {
    if (!(currentTarget instanceof Element)) return
    // A closing dialog may return the focus to a mark. Players who use a mouse don't need the tooltip then.
    if (type === 'focus' && !currentTarget.matches(':focus-visible')) return
    await nextTick() // a focused mark is scrolled into view first
    const mark = currentTarget.getBoundingClientRect()
    const { left, right } = viewport?.getBoundingClientRect() ?? mark
    const [from, to] = [Math.max(mark.left, left), Math.min(mark.right, right)]
    tip.value = { x: (from + to) / 2, y: mark.top, color, label }
  }
  const hideTip = () => (tip.value = null)

  return { tip, showTip, hideTip }
}

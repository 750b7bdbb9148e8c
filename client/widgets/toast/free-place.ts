const PRESSABLE = 'a, button, input, select, textarea, label, summary, [tabindex], [contenteditable]'
/** No control is smaller than this, so none lies between two steps. */
const STEP_PX = 16
/**
 * A control can still be pressed if this much of it is visible beside the toasts. The second value is used if there is
 * no place with the first.
 */
const REACHES_PX = [64, 24]
/** The round ends of toasts, which hardly hide anything. */
const END_PX = 8

const steps = (from: number, to: number) =>
  Array.from({ length: Math.ceil((to - from) / STEP_PX) + 1 }, (_, index) => Math.min(from + index * STEP_PX, to))

/** How far below `top` the toasts must be so that they cover no controls; undefined if there is no such place. */
export function findFreeSpace(toasts: HTMLElement, top: number): number | undefined {
  const width = Math.max(...Array.from(toasts.children, (toast) => (toast as HTMLElement).offsetWidth))
  const left = (toasts.offsetWidth - width) / 2 + END_PX
  const right = left + width - 2 * END_PX
  const under = (x: number, y: number) =>
    document.elementsFromPoint(x, y).find((each) => !toasts.contains(each)) ?? null

  function isFree(first: number, reach: number) {
    const last = first + toasts.offsetHeight
    function isHidden(x: number, y: number) {
      const control = under(x, y)?.closest(PRESSABLE)
      return control && !control.contains(under(x, first - reach)) && !control.contains(under(x, last + reach))
    }
    return !steps(first, last).some((y) => steps(left, right).some((x) => isHidden(x, y)))
  }
  const spaces = steps(0, innerHeight / 2)
  const free = REACHES_PX.map((reach) => spaces.find((space) => isFree(top + space, reach)))
  return free.find((space) => space !== undefined)
}

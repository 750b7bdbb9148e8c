import { useEventListener } from '@vueuse/core'
import { ref, type Ref } from 'vue'
import { isAnchoredMenuOpen } from '../menu/anchored-menu.ts'
import { isFormField } from '../overlay/touch-scroll.ts'

const mayEnter = (event: KeyboardEvent) =>
  event.key === 'Tab' && !event.shiftKey && !isFormField(event.target) && !isAnchoredMenuOpen()

/**
 * Toasts stand at the page's end and are gone before anybody could tab there. So Tab leads to the buttons of new ones
 * first, out of any dialog, too, and then back to where it came from. Whoever fills in a field isn't led away.
 */
export function useToastKeys(stack: Ref<HTMLElement | null>) {
  /** Tab has led into the stack, and nothing away from it since. */
  const isInside = ref(false)
  const visited = new WeakSet<Element>()
  let cameFrom: Element | null = null
  let target: HTMLElement | undefined

  /** The newest first. */
  const nextButton = () =>
    [...(stack.value?.querySelectorAll('button') ?? [])].toReversed().find((button) => !visited.has(button))

  const isLeaving = ({ key }: KeyboardEvent) => isInside.value && (key === 'Tab' || key === 'Escape')

  function onKey(event: KeyboardEvent) {
    target = mayEnter(event) ? nextButton() : undefined
    if (!target && !isLeaving(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (!target) return leave()
    visited.add(target)
    if (isInside.value) return focusTarget()
    cameFrom = document.activeElement
    isInside.value = true
  }
  useEventListener(window, 'keydown', onKey, { capture: true })

  const focusTarget = () => target?.focus()

  function leave() {
    if (!isInside.value) return
    isInside.value = false
    if (cameFrom instanceof HTMLElement && cameFrom.isConnected) cameFrom.focus()
  }

  useEventListener(stack, 'click', leave, { capture: true }) // before the button's own work, which may open something
  useEventListener(stack, 'focusout', ({ relatedTarget }) => {
    if (!(relatedTarget instanceof Node && stack.value?.contains(relatedTarget))) isInside.value = false
  })

  return { isInside, focusTarget }
}

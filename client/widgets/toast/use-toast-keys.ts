import { useEventListener } from '@vueuse/core'
import { ref, type Ref } from 'vue'
import { isAnchoredMenuOpen } from '../menu/anchored-menu.ts'
import { isFormField } from '../overlay/touch-scroll.ts'

const mayEnter = (event: KeyboardEvent) =>
  event.key === 'Tab' && !event.shiftKey && !isFormField(event.target) && !isAnchoredMenuOpen()

/**
 * Toasts are at the end of the page and would disappear before anybody could tab there. So Tab first goes to the
 * buttons of new toasts, also from inside a dialog, and then back to where it came from. Not while the player is in a
 * text field.
 */
export function useToastKeys(stack: Ref<HTMLElement | null>) {
  /** The focus is in a toast, and Tab has moved it there. */
  const isInside = ref(false)
  const visited = new WeakSet<Element>()
  let cameFrom: Element | null = null
  let target: HTMLElement | undefined

  /** The newest button that Tab hasn't reached yet. */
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

  useEventListener(stack, 'click', leave, { capture: true }) // before the button's own action, which may open something
  useEventListener(stack, 'focusout', ({ relatedTarget }) => {
    if (!(relatedTarget instanceof Node && stack.value?.contains(relatedTarget))) isInside.value = false
  })

  return { isInside, focusTarget }
}

import { useResizeObserver } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { useBackDismiss } from '../../core/navigation/back-dismiss.ts'
import type { Edges } from '../overlay/viewport-rect.ts'
import { placeAnchoredMenu, type MenuPosition, type MenuSize } from './place-anchored-menu.ts'

/** The menu that is open. There is only one at a time. */
const openMenu = shallowRef<symbol>()

/** The list that is open while the player types. Its field may be inside a menu, which then stays open. */
const typingList = shallowRef<symbol>()

export const isAnchoredMenuOpen = () => openMenu.value !== undefined || typingList.value !== undefined

/**
 * For lists that open while the player types. Like with a menu, Escape and a press beside it only close the list, not
 * the dialog below. Returns a function that ends this.
 */
export function claimTypingList(): () => void {
  const me = Symbol('list')
  typingList.value = me
  return () => {
    if (typingList.value === me) typingList.value = undefined
  }
}

const measure = ({ scrollHeight, offsetHeight, clientHeight, offsetWidth }: HTMLElement) => ({
  width: offsetWidth,
  height: scrollHeight + offsetHeight - clientHeight + 1,
})

/** A small menu beside a button or at the pointer. `size` is an estimate that is used until the menu has been drawn. */
export function useAnchoredMenu(size: MenuSize | (() => MenuSize)) {
  const me = Symbol('menu')
  const open = computed(() => openMenu.value === me)
  const position = ref<MenuPosition>({ x: 0, y: 0, maxHeight: 0 })
  const element = shallowRef<HTMLElement | null>(null)
  const anchorWidth = ref(0)

  const close = () => {
    if (open.value) openMenu.value = undefined
  }
  useBackDismiss(open, close, true, { covers: false })

  let anchored: { anchor: Edges; size: MenuSize } | undefined

  function show(anchor: Edges, align?: MenuSize['align']) {
    const estimate = typeof size === 'function' ? size() : size
    anchored = { anchor, size: align ? { ...estimate, align } : estimate }
    position.value = placeAnchoredMenu(anchor, anchored.size)
    anchorWidth.value = anchor.right - anchor.left
    openMenu.value = me
  }
  // Runs when the menu has been drawn, and when its items change.
  useResizeObserver(element, () => {
    if (!open.value || !anchored || !element.value?.offsetWidth) return
    position.value = placeAnchoredMenu(anchored.anchor, { ...anchored.size, ...measure(element.value) })
  })

  function toggle(event: Event) {
    event.stopPropagation()
    if (open.value) close()
    else if (event.currentTarget instanceof Element) show(event.currentTarget.getBoundingClientRect())
  }

  function openAt(event: MouseEvent) {
    event.preventDefault()
    event.stopPropagation()
    const { clientX: x, clientY: y } = event
    show({ top: y, bottom: y, left: x, right: x }, 'start')
  }

  function onScroll({ target }: Event) {
    if (!(target instanceof Element && target.closest('[data-anchored-menu]'))) close()
  }

  let listening = 0

  function listen() {
    document.addEventListener('click', close)
    window.addEventListener('resize', close)
    // Scroll events arrive a frame late. One from before the menu was opened must not close it.
    listening = requestAnimationFrame(() => window.addEventListener('scroll', onScroll, true))
  }
  function unlisten() {
    cancelAnimationFrame(listening)
    document.removeEventListener('click', close)
    window.removeEventListener('scroll', onScroll, true)
    window.removeEventListener('resize', close)
  }
  watch(open, (isOpen) => (isOpen ? listen() : unlisten()), { flush: 'sync' })
  onScopeDispose(() => {
    close()
    unlisten()
  })

  return { open, position, anchorWidth, element, toggle, openAt, close }
}

import { computed, onScopeDispose, ref, watch } from 'vue'
import { isFormField } from '../overlay/touch-scroll.ts'
import { useAnchoredMenu } from './anchored-menu.ts'
import type { MenuSize } from './place-anchored-menu.ts'
import { createTypeAhead } from './type-ahead.ts'

export type MenuSurface = ReturnType<typeof useMenuSurface>

interface MenuSurfaceOptions {
  readonly itemSelector?: string
  /** The element that gets the focus when the menu opens. By default, this is the first item. */
  readonly focusSelector?: string
}

/**
 * What all menus do: open beside the trigger, or as a bottom sheet in narrow windows, and react to the arrow keys. Draw
 * the menu with `MenuPanel`, and the sheet with `KestovaMobileDrawer`.
 */
export function useMenuSurface(
  isNarrow: () => boolean,
  size: MenuSize | (() => MenuSize),
  { itemSelector = '[role="menuitem"]', focusSelector }: MenuSurfaceOptions = {},
) {
  const menu = useAnchoredMenu(size)
  const sheetOpen = ref(false)
  const open = computed(() => menu.open.value || sheetOpen.value)
  let trigger: HTMLElement | undefined

  function toggle(event: Event) {
    trigger = event.currentTarget instanceof HTMLElement ? event.currentTarget : undefined
    if (isNarrow()) {
      event.stopPropagation()
      sheetOpen.value = !sheetOpen.value
    } else menu.toggle(event)
  }

  function openAt(event: MouseEvent) {
    trigger = document.activeElement instanceof HTMLElement ? document.activeElement : undefined
    menu.openAt(event)
  }

  function close() {
    menu.close()
    sheetOpen.value = false
  }

  /** The items that aren't disabled. */
  const itemsIn = (element: Element | null) =>
    [...(element?.querySelectorAll<HTMLElement>(itemSelector) ?? [])].filter(
      (item) => !item.matches(':disabled, [aria-disabled="true"]'),
    )

  const chosenIn = (element: Element | null) =>
    focusSelector ? (element?.querySelector<HTMLElement>(focusSelector) ?? undefined) : undefined

  function focusFirst() {
    const element = menu.element.value
    ;(chosenIn(element) ?? itemsIn(element)[0] ?? element)?.focus()
  }

  function onMenuKey(event: KeyboardEvent) {
    if (event.key === 'Escape') {
      event.preventDefault()
      event.stopPropagation()
      menu.close()
    } else if (event.key === 'Tab' && isItem(event.target) && menu.element.value?.role !== 'dialog') {
      menu.close() // returns the focus to the trigger, from where Tab moves on
    } else onItemKey(event)
  }

  /**
   * Handles keys while the focus is outside of the open menu, as after its item was disabled or a click beside the
   * items.
   */
  function onStrayKey(event: KeyboardEvent) {
    if (event.target instanceof Node && menu.element.value?.contains(event.target)) return
    if (event.key === 'Escape') onMenuKey(event)
    else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault()
      event.stopPropagation()
      focusFirst()
    }
  }

  const isItem = (target: EventTarget | null) => target instanceof Element && target.closest(itemSelector) !== null
  const findByLetters = createTypeAhead()

  /** Tab only stops at one item. This must be set before Tab is pressed, because the focus trap looks for the next stop. */
  function onFocusIn({ target, currentTarget }: FocusEvent) {
    const surface = currentTarget instanceof Element ? currentTarget : null
    for (const item of itemsIn(surface)) item.tabIndex = isItem(target) && item !== target ? -1 : 0
  }

  /** Arrow keys and letters move between the items, in the bottom sheet, too. */
  function onItemKey(event: KeyboardEvent) {
    const surface = event.currentTarget instanceof Element ? event.currentTarget : null
    const all = itemsIn(surface)
    const at = all.findIndex((item) => item === document.activeElement)
    const isTyping = isFormField(event.target)
    // At first, the sheet itself has the focus. The first arrow key moves it to the item that would have it in a menu.
    const entry = event.target === surface ? chosenIn(surface) : undefined
    const targets: Record<string, HTMLElement | undefined> = {
      ArrowDown: entry ?? all[at + 1] ?? all[0],
      ArrowUp: entry ?? all[at - 1] ?? all.at(-1),
      ...(!isTyping && { Home: all[0], End: all.at(-1) }),
    }
    const target = targets[event.key] ?? (isTyping ? undefined : findByLetters(event, all))
    if (!target) return
    event.preventDefault()
    target.focus()
  }

  /** On the trigger of a select, the arrow keys open the menu. */
  function onTriggerKey(event: KeyboardEvent) {
    if (open.value || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return
    event.preventDefault()
    toggle(event)
  }

  function onMenuFocusOut({ relatedTarget }: FocusEvent) {
    // A back button closes the menu itself. If the menu were closed already, the button would leave the page.
    if (!(relatedTarget instanceof Element) || relatedTarget.closest('[data-back-control]')) return
    if (!menu.element.value?.contains(relatedTarget)) menu.close()
  }

  watch(isNarrow, close) // when the window is resized, the sheet replaces the menu or the other way round

  const unlisten = () => window.removeEventListener('keydown', onStrayKey, true)
  onScopeDispose(unlisten)
  // Synchronous, because a moment later the focused item has been removed from the page.
  watch(
    menu.open,
    (isOpen) => {
      if (isOpen) window.addEventListener('keydown', onStrayKey, true)
      else unlisten()
      if (!isOpen && menu.element.value?.contains(document.activeElement)) trigger?.focus()
    },
    { flush: 'sync' },
  )

  return {
    menu,
    menuEl: menu.element,
    sheetOpen,
    open,
    toggle,
    openAt,
    close,
    focusFirst,
    onMenuKey,
    onItemKey,
    onFocusIn,
    onTriggerKey,
    onMenuFocusOut,
  }
}

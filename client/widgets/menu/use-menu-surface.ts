import { computed, onScopeDispose, ref, watch } from 'vue'
import { isFormField } from '../overlay/touch-scroll.ts'
import { useAnchoredMenu } from './anchored-menu.ts'
import type { MenuSize } from './place-anchored-menu.ts'
import { createTypeAhead } from './type-ahead.ts'

export type MenuSurface = ReturnType<typeof useMenuSurface>

interface MenuSurfaceOptions {
  readonly itemSelector?: string
  /** What gets the focus when the menu opens; else the first item. */
  readonly focusSelector?: string
}

/**
 * What every popup menu does: it opens beside its trigger, or as a bottom sheet where the screen is narrow, and is
 * worked with the arrow keys. Draw it with `MenuPanel` and, for the sheet, `KestovaMobileDrawer`.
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

  /** Those that can be chosen. */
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
      menu.close() // returns the focus to the trigger, so that Tab goes on from there
    } else onItemKey(event)
  }

  /** An item that became disabled, or a press beside the items, leaves the focus outside the open menu. */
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

  /** In the sheet, too, the arrows and letters move from item to item, and Tab leaves them. */
  function onItemKey(event: KeyboardEvent) {
    const surface = event.currentTarget instanceof Element ? event.currentTarget : null
    const all = itemsIn(surface)
    if (event.key === 'Tab') {
      if (isItem(event.target)) for (const item of all) item.tabIndex = item === event.target ? 0 : -1
      return
    }
    const at = all.findIndex((item) => item === document.activeElement)
    const isTyping = isFormField(event.target)
    // A sheet itself has the focus at first. The first arrow key goes to the item that would have it in a menu.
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

  /** On the trigger of a select: the arrows open it. */
  function onTriggerKey(event: KeyboardEvent) {
    if (open.value || (event.key !== 'ArrowDown' && event.key !== 'ArrowUp')) return
    event.preventDefault()
    toggle(event)
  }

  function onMenuFocusOut({ relatedTarget }: FocusEvent) {
    // A press on a back button closes the menu in its own way. If it were closed already, the button would leave the
    // page.
    if (!(relatedTarget instanceof Element) || relatedTarget.closest('[data-back-control]')) return
    if (!menu.element.value?.contains(relatedTarget)) menu.close()
  }

  watch(isNarrow, close) // the window was turned or resized, and the other surface takes over

  const unlisten = () => window.removeEventListener('keydown', onStrayKey, true)
  onScopeDispose(unlisten)
  // At once: a moment later the focused item is gone from the page.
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
    onTriggerKey,
    onMenuFocusOut,
  }
}

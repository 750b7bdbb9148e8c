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
      menu.close() // gives the focus back to the trigger, from where the key moves on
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
    // A sheet opens with the focus on itself; the first arrow enters the list where a menu would have.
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
    // A back control closes the menu by itself; were it closed already, the press would leave the page.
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

const SHEET_TOP_PX = 52
const SHEET_ROW_PX = 48
const SHEET_BOTTOM_PX = 28

/** How high the bottom sheet of a menu with this many items may get. */
export const usePostMenuSurface = (itemCount: number, extraPx = 0) =>
  `calc(${SHEET_TOP_PX + extraPx + itemCount * SHEET_ROW_PX + SHEET_BOTTOM_PX}px + env(safe-area-inset-bottom))`

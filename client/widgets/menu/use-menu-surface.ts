import { computed, ref, watch } from 'vue'
import { useAnchoredMenu } from './anchored-menu.ts'
import type { MenuSize } from './place-anchored-menu.ts'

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

  const itemsIn = (element: Element | null) => [...(element?.querySelectorAll<HTMLElement>(itemSelector) ?? [])]

  function focusFirst() {
    const wanted = focusSelector && menu.element.value?.querySelector<HTMLElement>(focusSelector)
    ;(wanted || itemsIn(menu.element.value)[0])?.focus()
  }

  function onMenuKey(event: KeyboardEvent) {
    if (event.key === 'Escape') {
      event.preventDefault()
      event.stopPropagation()
      menu.close()
      return
    }
    onArrowKey(event)
  }

  /** In the sheet, too, the arrows move from item to item. */
  function onArrowKey(event: KeyboardEvent) {
    const all = itemsIn(event.currentTarget instanceof Element ? event.currentTarget : null)
    const at = all.findIndex((item) => item === document.activeElement)
    const targets: Record<string, HTMLElement | undefined> = {
      ArrowDown: all[at + 1] ?? all[0],
      ArrowUp: all[at - 1] ?? all.at(-1),
      Home: all[0],
      End: all.at(-1),
    }
    const target = targets[event.key]
    if (!target) return
    event.preventDefault()
    target.focus()
  }

  function onMenuFocusOut({ relatedTarget }: FocusEvent) {
    if (relatedTarget instanceof Node && !menu.element.value?.contains(relatedTarget)) menu.close()
  }

  // At once: a moment later the focused item is gone from the page.
  watch(
    menu.open,
    (isOpen) => {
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
    onArrowKey,
    onMenuFocusOut,
  }
}

const SHEET_TOP_PX = 52
const SHEET_ROW_PX = 48
const SHEET_BOTTOM_PX = 28

/** How high the bottom sheet of a menu with this many items may get. */
export const usePostMenuSurface = (itemCount: number, extraPx = 0) =>
  `calc(${SHEET_TOP_PX + extraPx + itemCount * SHEET_ROW_PX + SHEET_BOTTOM_PX}px + env(safe-area-inset-bottom))`

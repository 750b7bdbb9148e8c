import { useEventListener } from '@vueuse/core'
import { ref, watch } from 'vue'
import type { Edges } from '../overlay/viewport-rect.ts'
import { claimTypingList } from './anchored-menu.ts'
import { placeAnchoredMenu, type MenuPosition, type MenuSize } from './place-anchored-menu.ts'

/**
 * Positions a list that opens while the player types, and keeps it beside its field. As with a menu, Escape and a click
 * beside it only close the list, not the dialog below.
 */
export function useTypingList({
  isOpen,
  anchor,
  size,
}: {
  isOpen: () => boolean
  anchor: () => Edges | undefined
  size: () => MenuSize
}) {
  const position = ref<MenuPosition>({ x: 0, y: 0, maxHeight: 0 })

  function place() {
    const at = isOpen() ? anchor() : undefined
    if (at) position.value = placeAnchoredMenu(at, size())
  }
  const options = { capture: true, passive: true }
  useEventListener(window, ['scroll', 'resize'], place, options)
  useEventListener(() => window.visualViewport, ['scroll', 'resize'], place, options)
  watch(
    isOpen,
    (nowOpen, _, onCleanup) => {
      if (!nowOpen) return
      place()
      onCleanup(claimTypingList())
    },
    { immediate: true },
  )

  return { position, place }
}

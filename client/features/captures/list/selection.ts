/*
 * Keeps the ids of the selected items and whether the selection mode is on. Ids rather than items
 * are stored, so a selection survives when an item is replaced by a new object. Changes go through
 * set and exit.
 */
import { useEventListener } from '@vueuse/core'
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import type { LibraryItem } from '../../../domain/captures/items.ts'

/** Selects several items. Selecting one starts the selection mode, and leaving that mode deselects all. */
export function useSelection(selectable: Readonly<Ref<readonly LibraryItem[]>>) {
  const ids = shallowRef<ReadonlySet<string>>(new Set())
  const isOn = ref(false)

  // In the order of the list, not in the order of selecting.
  const items = computed(() => (ids.value.size > 0 ? selectable.value.filter(({ id }) => ids.value.has(id)) : []))
  // Comparing sizes is enough because the watcher below drops ids that have left the list.
  const isAll = computed(() => selectable.value.length > 0 && ids.value.size === selectable.value.length)

  function set(next: Iterable<string>) {
    ids.value = new Set(next)
    // An empty selection doesn't end the mode, so deselecting the last item keeps it on.
    if (ids.value.size > 0) isOn.value = true
  }

  function exit() {
    isOn.value = false
    ids.value = new Set()
  }

  watch(selectable, (listed) => {
    if (ids.value.size === 0) return
    const kept = listed.filter(({ id }) => ids.value.has(id))
    if (kept.length < ids.value.size) set(kept.map(({ id }) => id))
  })

  useEventListener(document, 'keydown', ({ key }) => {
    // While a dialog is open, Escape doesn't end the selection.
    if (key === 'Escape' && isOn.value && !document.querySelector('[role="dialog"], [aria-modal="true"]')) exit()
  })

  return {
    ids,
    isOn,
    items,
    isAll,
    exit,
    toggle({ id }: LibraryItem) {
      set(ids.value.has(id) ? [...ids.value].filter((each) => each !== id) : [...ids.value, id])
    },
    toggleAll: () => set(isAll.value ? [] : selectable.value.map(({ id }) => id)),
    toggleMode() {
      if (isOn.value) exit()
      else isOn.value = true
    },
  }
}
export type Selection = ReturnType<typeof useSelection>

import { ref, shallowRef } from 'vue'

/**
 * Asks before deleting an item. The answer counts for the item that was asked about, even if the screen shows another
 * one by then. `remove` must return whether the item was deleted.
 */
export function useDeletion<Item>(remove: (item: Item) => Promise<boolean>) {
  const item = shallowRef<Item>()
  const isOpen = ref(false)
  const isDeleting = ref(false)

  return {
    item,
    isOpen,
    isDeleting,
    ask(next: Item) {
      item.value = next
      isOpen.value = true
    },
    close() {
      isOpen.value = false
    },
    /** Returns whether the item was deleted. */
    async confirm(): Promise<boolean> {
      if (!item.value || isDeleting.value) return false
      isDeleting.value = true
      const isGone = await remove(item.value)
      isDeleting.value = false
      return isGone
    },
  }
}
export type Deletion = ReturnType<typeof useDeletion>

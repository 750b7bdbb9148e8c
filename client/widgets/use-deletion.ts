import { ref, shallowRef } from 'vue'

/**
 * The question before something is deleted. What it was asked about is deleted, whatever the screen shows by then.
 * `remove` answers whether it is gone.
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
    /** Answers whether it is gone. */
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

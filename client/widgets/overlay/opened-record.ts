import { ref, shallowRef } from 'vue'

/** The record that a list's dialog shows. It is kept during the dialog's closing animation. */
export function useOpenedRecord<Item>() {
  const opened = shallowRef<Item>()
  const isOpen = ref(false)
  /** Used as the dialog's `key`, so that it starts over when the same record is opened again. */
  const visit = ref(0)

  return {
    opened,
    isOpen,
    visit,
    open(record: Item) {
      opened.value = record
      visit.value++
      isOpen.value = true
    },
  }
}

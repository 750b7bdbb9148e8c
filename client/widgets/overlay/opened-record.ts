import { ref, shallowRef } from 'vue'

/** Which record of a list its dialog shows. It stays there while the dialog goes. */
export function useOpenedRecord<Item>() {
  const opened = shallowRef<Item>()
  const isOpen = ref(false)
  /** As its key, it has the dialog begin anew when the same record is opened again. */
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

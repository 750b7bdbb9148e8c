import { nextTick, type Ref, watch } from 'vue'

/** If a row with the focus is removed, the next row gets it, so that keyboard users can go on from there. */
export function useFocusInRows(list: Readonly<Ref<HTMLElement | null>>, rows: () => unknown) {
  watch(rows, async () => {
    const focused = document.activeElement
    const row = focused?.closest('li')
    if (!row || !list.value || row.parentElement !== list.value) return
    const place = [...list.value.children].indexOf(row)
    const control = [...row.querySelectorAll('button')].findIndex((each) => each === focused)
    await nextTick()
    if (row.isConnected) return
    const next = list.value?.children[place] ?? list.value?.lastElementChild
    Array.from(next?.querySelectorAll('button') ?? [])
      .at(control)
      ?.focus()
  })
}

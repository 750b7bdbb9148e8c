import { nextTick, type Ref, watch } from 'vue'

/** When a row leaves that has the focus, the next one takes it: whoever uses the keyboard goes on from there. */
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

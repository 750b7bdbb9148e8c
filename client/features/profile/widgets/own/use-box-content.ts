import { ref, shallowRef, watch } from 'vue'

interface BoxContentOptions<Item> {
  /** What the content depends on; a change reads it anew. */
  about(): readonly unknown[]
  /** May fail, after a line in the log. */
  read(): Promise<{ readonly items: readonly Item[]; readonly total?: number }>
  /** Hears after each answer whether there is anything to show. */
  onAnswer(isEmpty: boolean): void
}

/** What a box reads by itself. Only the answer to the newest question counts. */
export function useBoxContent<Item>({ about, read, onAnswer }: BoxContentOptions<Item>) {
  const items = shallowRef<readonly Item[]>([])
  const total = ref(0)
  const status = ref<'loading' | 'done' | 'error'>('loading')
  let question = 0

  async function load() {
    const asked = ++question
    status.value = 'loading'
    const answer = await read().catch(() => undefined)
    if (asked !== question) return
    items.value = answer?.items ?? []
    total.value = answer?.total ?? items.value.length
    status.value = answer ? 'done' : 'error'
    onAnswer(answer !== undefined && items.value.length === 0)
  }
  watch(about, load, { immediate: true })

  return { items, total, status, load }
}

import { computed, watch } from 'vue'
import { settled } from '../../../../core/service/quiet.ts'
import { useRead } from '../../../../core/service/use-read.ts'

interface BoxContentOptions<Item> {
  /** What the content depends on; a change reads it anew. */
  about(): readonly (string | number)[]
  /** May fail, after a line in the log. */
  read(): Promise<{ readonly items: readonly Item[]; readonly total?: number }>
  /** Hears after each answer whether there is anything to show. */
  onAnswer(isEmpty: boolean): void
}

/** What a box reads by itself. */
export function useBoxContent<Item>({ about, read, onAnswer }: BoxContentOptions<Item>) {
  const content = useRead(() => settled(read()), { by: () => about().join() })
  const items = computed(() => content.data?.items ?? [])

  watch([() => content.status, () => content.data], ([status]) => {
    if (status !== 'loading') onAnswer(status === 'ok' && items.value.length === 0)
  })
  return { content, items, total: computed(() => content.data?.total ?? items.value.length) }
}

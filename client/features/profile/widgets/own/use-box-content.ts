import { computed, watch } from 'vue'
import { settled } from '../../../../core/service/quiet.ts'
import { useRead } from '../../../../core/service/use-read.ts'

interface BoxContentOptions<Item> {
  /** The values on which the content depends. It is loaded again when they change. */
  about(): readonly (string | number)[]
  /** Loads the content. May reject, which is logged. */
  read(): Promise<{ readonly items: readonly Item[]; readonly total?: number }>
  /** Called after each answer. */
  onAnswer(isEmpty: boolean): void
}

export function useBoxContent<Item>({ about, read, onAnswer }: BoxContentOptions<Item>) {
  const content = useRead(() => settled(read()), { by: () => about().join() })
  const items = computed(() => content.data?.items ?? [])

  watch([() => content.status, () => content.data], ([status]) => {
    if (status !== 'loading') onAnswer(status === 'ok' && items.value.length === 0)
  })
  return { content, items, total: computed(() => content.data?.total ?? items.value.length) }
}

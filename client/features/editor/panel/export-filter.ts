/*
 * Offers the export choices that the stream's moments and selection allow, and turns the current
 * one into the value that describes the export. Two watchers keep the choice valid: selecting
 * moments switches to them, and a choice that is no longer offered falls back to all.
 */
import { computed, ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import type { MomentChoice } from '../../../../shared/bridge/exports.ts'
import type { StreamEditor } from '../vod/use-stream-editor.ts'

type Filter = 'all' | 'gep' | 'twitch' | 'selected'

/** Which moments of a stream recording are exported. If the player has selected some, only those. */
export function useExportFilter(stream: () => StreamEditor | undefined) {
  const { t } = useI18n()
  const filter = ref<Filter>('all')
  const selected = computed(() => [...(stream()?.selection.selected ?? [])])
  const has = (source: string) => stream()?.moments.some((moment) => moment.source === source) === true

  const filters = computed(() => {
    const names: Filter[] = [
      'all',
      ...(has('gep') ? (['gep'] as const) : []),
      ...(has('twitch-marker') ? (['twitch'] as const) : []),
      ...(selected.value.length > 0 ? (['selected'] as const) : []),
    ]
    return names.map((value) => ({
      value,
      label: t(`pages.captures.vod.export.${value}`, { count: selected.value.length }),
    }))
  })

  // Each change to a selection that isn't empty switches back to it, even if another filter was
  // picked in between. An emptied selection is handled by the next watcher, because its choice is
  // gone.
  watch(selected, ({ length }) => {
    if (length > 0) filter.value = 'selected'
  })
  watch(filters, (choices) => {
    if (!choices.some(({ value }) => value === filter.value)) filter.value = 'all'
  })

  const moments = computed<MomentChoice>(() => (filter.value === 'selected' ? { ids: selected.value } : filter.value))
  return { filter, filters, moments }
}

import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRead } from '../../../core/service/use-read.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useStaffActions } from '../frame/staff-actions.ts'
import { type SoundChange, type StaffSound, useKestovaSoundsApi } from './kestova-sounds-api.ts'

/** The sounds in the library, and the actions of staff. Only one change is made at a time. */
export function useKestovaSounds() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const service = useKestovaSoundsApi()
  const library = useRead(service.listKestovaSounds, { isLazy: true })
  const sounds = computed(() => library.data ?? [])
  const { running, run } = useStaffActions(library.refresh)

  const change = (id: string, save: () => Promise<unknown>) => run(id, save, t('pages.mgmt.kestovaSounds.updateError'))
  const put = (changed: StaffSound) =>
    library.put(sounds.value.map((sound) => (sound.id === changed.id ? changed : sound)))

  return {
    library,
    sounds,
    /** The id of the sound that is being changed. */
    running,
    add: (sound: StaffSound) => (library.data ? library.put([...library.data, sound]) : library.load()),
    update: ({ id }: StaffSound, fields: SoundChange) =>
      change(id, async () => put(await service.updateKestovaSound(id, fields))),
    replaceFile: ({ id, name }: StaffSound, file: File) =>
      change(id, async () => {
        put(await service.replaceKestovaSoundFile(id, file))
        toast.showSuccess(t('pages.mgmt.kestovaSounds.replaced', { name }))
      }),
    move({ id }: StaffSound, by: -1 | 1) {
      const ids = sounds.value.map((sound) => sound.id)
      const place = ids.indexOf(id)
      const other = ids[place + by]
      if (other === undefined) return
      ids[place + by] = id
      ids[place] = other
      void change(id, async () => library.put(await service.reorderKestovaSounds(ids)))
    },
  }
}

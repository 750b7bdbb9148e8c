import { useAsyncState } from '@vueuse/core'
import { useI18n } from 'vue-i18n'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useStaffActions } from '../frame/staff-actions.ts'
import { type SoundChange, type StaffSound, useKestovaSoundsApi } from './kestova-sounds-api.ts'

/** The library, with what can be done to its sounds, one change at a time. */
export function useKestovaSounds() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const service = useKestovaSoundsApi()
  const {
    state: sounds,
    isReady,
    isLoading,
    error,
    execute,
  } = useAsyncState<readonly StaffSound[]>(service.listKestovaSounds, [], {
    immediate: false,
    resetOnExecute: false,
    onError() {}, // it is shown, and logged already
  })
  const load = () => execute()
  const { running, run } = useStaffActions(load)

  const change = (id: string, save: () => Promise<unknown>) => run(id, save, t('pages.mgmt.kestovaSounds.updateError'))
  const put = (changed: StaffSound) =>
    (sounds.value = sounds.value.map((sound) => (sound.id === changed.id ? changed : sound)))

  return {
    sounds,
    isReady,
    isLoading,
    error,
    /** The id of the sound that is being changed. */
    running,
    load,
    add: (sound: StaffSound) => (sounds.value = [...sounds.value, sound]),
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
      void change(id, async () => (sounds.value = await service.reorderKestovaSounds(ids)))
    },
  }
}

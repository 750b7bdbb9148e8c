/*
 * Gives each choice about the cloud a reactive `value` and a `change` method. The clip choices
 * share one object that is saved for the current user, while automatic download has a source of
 * its own. Changes from both go through `alone`, so one `isSaving` flag covers them together.
 */
import { reactive, ref, toRef } from 'vue'
import type { ClipCloudChoices } from '../../../../shared/bridge/settings.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useAutoDownload } from '../../../domain/cloud/auto-download.ts'
import { useClipCloudChoices } from '../../../domain/cloud/cloud-choices.ts'

/** The player's choices about the cloud, in the form that setting rows need. Only one change is saved at a time. */
export function useCloudSettings() {
  const session = useAuthenticationStore()
  const { choices, loaded, save } = useClipCloudChoices()
  const download = useAutoDownload()
  const isSaving = ref(false)

  async function alone(work: () => Promise<unknown>) {
    isSaving.value = true
    await work()
    isSaving.value = false
  }

  // The value is undefined until the choices have loaded, so that a row can tell "unknown" from
  // "off".
  const choice = (name: keyof ClipCloudChoices) =>
    reactive({
      value: toRef(() => (loaded.value ? choices.value[name] : undefined)),
      async change(wanted: boolean) {
        const userId = session.currentUser?.userId
        // Saves the full set with one entry replaced, so the other choices keep their current
        // values.
        if (userId) await alone(() => save(userId, { ...choices.value, [name]: wanted }))
      },
    })

  return {
    isSaving,
    autoImport: choice('autoImport'),
    autoDeleteLocal: choice('autoDeleteLocal'),
    screenshotAutoImport: choice('screenshotAutoImport'),
    screenshotAutoDeleteLocal: choice('screenshotAutoDeleteLocal'),
    autoDownload: reactive({
      value: toRef(() => download.value),
      change: (wanted: boolean) => alone(() => download.change(wanted)),
    }),
  }
}

import { computed, ref, watch } from 'vue'
import type { ClipCloudChoices } from '../../../../shared/bridge/settings.ts'
import { hasOverlay } from '../../../core/navigation/back-dismiss.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useAutoDownload } from '../../../domain/cloud/auto-download.ts'
import type { CloudChoices } from '../../../domain/cloud/cloud-choices.ts'
import type { CloudCopies } from './cloud-copies.ts'

export interface CloudSettings extends ClipCloudChoices {
  /** Downloads clips from friends to this PC automatically. */
  autoDownload: boolean
}

interface CloudSettingsOptions {
  cloud: CloudCopies
  cloudChoices: CloudChoices
  /** The number of clips and screenshots in the library. */
  captureCount(): number
  sweep: () => Promise<void>
}

/** Asks players once what should happen automatically with the cloud, and starts that. */
export function useCloudSettings({ cloud, cloudChoices, captureCount, sweep }: CloudSettingsOptions) {
  const toast = useKestovaToast()
  const autoDownload = useAutoDownload()
  const { choices, loaded, available, load, save: saveChoices } = cloudChoices
  const isOpen = ref(false)
  /** The question should be asked, as soon as nothing else greets the player. */
  const isDue = ref(false)
  const isSaving = ref(false)
  const isPageReady = ref(false)
  let hasBegun = false

  const current = computed<CloudSettings>(() => ({
    ...choices.value,
    autoDownload: autoDownload.value,
  }))

  function close() {
    isOpen.value = false
    isDue.value = false
  }

  watch(
    cloud.userId,
    (id) => {
      close()
      void load(id)
    },
    { immediate: true },
  )
  watch([isPageReady, loaded, available, hasOverlay], ([isReady, isLoaded, isAvailable, isCovered]) => {
    const mustAsk = !choices.value.answered
    // The question waits until nothing else covers the page.
    if (hasBegun || !isReady || !isLoaded || !isAvailable || (mustAsk && isCovered)) return
    hasBegun = true
    if (mustAsk) isDue.value = true
    else void sweep()
  })
  // Also uploads what is captured while the page is open.
  watch(captureCount, (count, before) => {
    if (hasBegun && choices.value.answered && count > before) void sweep()
  })

  // The choices may also be changed in the settings, while they cover the page.
  watch(
    () => [choices.value.autoImport, choices.value.screenshotAutoImport],
    (wanted, before) => {
      if (hasBegun && !isSaving.value && wanted.some((isOn, place) => isOn && !before[place])) void sweep()
    },
    { flush: 'sync' },
  )

  async function save({ autoDownload: wantsDownloads, ...wanted }: CloudSettings) {
    const userId = cloud.userId.value
    if (!userId) return close()
    isSaving.value = true
    const isSaved = await saveChoices(userId, wanted)
    if (isSaved) await autoDownload.change(wantsDownloads)
    isSaving.value = false
    if (userId !== cloud.userId.value) return
    if (!isSaved) return toast.showError()
    close()
    await sweep()
  }

  return {
    isOpen,
    isDue,
    isSaving,
    available,
    current,
    save,
    open: () => (isOpen.value = true),
    close,
    /** Tries again to load choices that couldn't be loaded. */
    async retry() {
      if (!loaded.value) await load(cloud.userId.value)
    },
    /** Call it when the library has been loaded. */
    start() {
      isPageReady.value = true
    },
  }
}

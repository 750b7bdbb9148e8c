import { useDebounceFn } from '@vueuse/core'
import { computed, ref, shallowRef } from 'vue'
import type { ElectronApi } from '../../../shared/bridge/index.ts'
import type { VodSettings, VodStorage } from '../../../shared/bridge/vod.ts'
import type { FoundRecording, VodRecord } from '../../../shared/records/vod.ts'
import { keep, orNothing } from './answers.ts'
import { trackDesktopEvent } from './desktop-events.ts'

/** A recording changes many times in a row while it is imported. */
const LIST_DELAY_MS = 750

/** The recordings of the player's streams, and files that may be some. */
export function createVodState(host: ElectronApi['vod']) {
  const vodSettings = shallowRef<VodSettings | null>(null)
  const storage = shallowRef<VodStorage | null>(null)
  const found = shallowRef<readonly FoundRecording[]>([])
  const foundBusy = ref(false)
  const vods = shallowRef<readonly VodRecord[]>([])
  const imported = new Set<string>()
  let isSubscribed = false

  const readVods = () => keep(vods, host?.list())
  const readFound = () => keep(found, host?.foundRecordings())
  const readStorage = () => keep(storage, host?.storageUsage())
  const listSoon = useDebounceFn(() => Promise.all([readVods(), readStorage()]), LIST_DELAY_MS)

  function countImport({ id, state, moments, segments, twitchVideoId }: VodRecord) {
    const wasReady = imported.has(id) || vods.value.some((vod) => vod.id === id && vod.state === 'ready')
    if (state !== 'ready' || wasReady) return
    imported.add(id)
    trackDesktopEvent('desktop_vod_imported', {
      moments: moments.length,
      segments: segments.length,
      twitch: twitchVideoId !== undefined,
    })
  }

  /** Disables the buttons for all found recordings while `work` runs. */
  async function onAllFound(work: (paths: readonly string[]) => Promise<unknown>) {
    if (foundBusy.value) return
    foundBusy.value = true
    await work(found.value.map(({ path }) => path))
    foundBusy.value = false
  }

  const dismissFound = (path: string) => keep(found, host?.dismissFound(path))

  return {
    state: {
      vodSettings,
      storage,
      found,
      foundBusy,
      vods,
      twitchImports: computed(() => vods.value.filter(({ twitchImport }) => twitchImport)),
    },

    /** Each answer is stored as soon as it has arrived, so that it can't replace newer events from the host. */
    refresh: () => Promise.all([keep(vodSettings, host?.getSettings()), readStorage(), readFound(), readVods()]),
    subscribe() {
      if (isSubscribed || !host) return
      isSubscribed = true
      host.onFoundRecordings((recordings) => (found.value = recordings))
      host.onSessionUpdated((vod) => {
        countImport(vod)
        void listSoon()
      })
    },

    operations: {
      async updateVodSettings(patch: Partial<VodSettings>) {
        await keep(vodSettings, host?.setSettings(patch))
        await readStorage()
      },
      /** Of the recordings that such a setting would delete at once. */
      expiredUsage: (keepLocalVods: VodSettings['keepLocalVods']) => orNothing(host?.expiredUsage(keepLocalVods)),
      async retryTwitchImport(id: string) {
        await orNothing(host?.retry(id))
        await readVods()
      },
      dismissTwitchImport: (id: string) => keep(vods, host?.dismissTwitchImport(id)),

      async importFound(path: string) {
        await orNothing(host?.importFound(path))
        await readFound()
      },
      dismissFound,
      /** The list is free again at once; each recording leaves it when its import has begun. */
      importAllFound: () =>
        onAllFound(async (paths) => {
          void Promise.all(paths.map((path) => orNothing(host?.importFound(path)))).then(readFound)
          await readFound()
        }),
      dismissAllFound: () =>
        onAllFound(async (paths) => {
          for (const path of paths) await dismissFound(path)
        }),
      rescanFolder: () => keep(found, host?.scanFolder()),
    },
  }
}

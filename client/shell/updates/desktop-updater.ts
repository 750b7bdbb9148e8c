import { computed, ref, shallowRef } from 'vue'
import type { UpdaterState } from '../../../shared/bridge/updater.ts'
import { getBridge } from '../../core/build.ts'

const state = shallowRef<UpdaterState>()
const installRequested = ref(false)
let isFollowing = false

/** Called once for the whole client. If an event arrives before the first answer, the event is newer. */
function followHost() {
  const updater = getBridge()?.updater
  if (!updater || isFollowing) return
  isFollowing = true
  updater.onState((next) => {
    state.value = next
    if (next.status === 'error' || next.message) installRequested.value = false
  })
  updater.getState().then(
    (first) => (state.value ??= first),
    (error: unknown) => console.warn('[updater] the state cannot be read', error),
  )
}

const values = {
  status: computed(() => state.value?.status ?? 'idle'),
  version: computed(() => state.value?.version),
  percent: computed(() => state.value?.percent ?? 0),
  current: computed(() => state.value?.current ?? ''),
  message: computed(() => state.value?.message),
  countdown: computed(() => state.value?.countdown),
  waitingFor: computed(() => state.value?.waitingFor),
  /** An update is there and waits to be installed. */
  pending: computed(() => state.value?.status === 'downloaded'),
  failed: computed(() => state.value?.status === 'error' || Boolean(state.value?.message)),
  installing: computed(() => installRequested.value || state.value?.status === 'installing'),
}

/** The host asks the player first if something would be lost. */
async function install() {
  const updater = getBridge()?.updater
  if (!updater || installRequested.value) return
  installRequested.value = true
  const hasBegun = await updater.install().catch(() => false)
  if (!hasBegun) installRequested.value = false
}

const tell = (call: Promise<void> | undefined) => void call?.catch(() => {})

/** The desktop app's own updates. In a browser and on a phone there are none. */
export function useDesktopUpdater() {
  followHost()
  return {
    state,
    ...values,
    install,
    check: async () => getBridge()?.updater.check(),
    /** The service accepts this version no longer: the host installs the update by itself. */
    reportForced: (forced: boolean) => tell(getBridge()?.updater.setForced(forced)),
    /** Nobody is interrupted while reading what they agree to. */
    reportLegalOpen: (open: boolean) => tell(getBridge()?.updater.setLegalOpen(open)),
  }
}

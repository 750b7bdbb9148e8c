import { shallowRef } from 'vue'
import { getBridge } from '../../../core/build.ts'

interface SessionNews {
  sessionClientId?: string
  socialScan?: { state?: string; progress?: number }
}

/** How far the search for social moments has come, by stream session. */
const progress = shallowRef<ReadonlyMap<string, number>>(new Map())
let isListening = false

function take({ sessionClientId, socialScan }: SessionNews) {
  if (!sessionClientId) return
  const next = new Map(progress.value)
  if (socialScan?.state === 'scanning') next.set(sessionClientId, socialScan.progress ?? 0)
  else next.delete(sessionClientId)
  progress.value = next
}

/** From 0 to 1; nothing until the host has told. All cards share one subscription, for as long as the app runs. */
export function socialScanProgress(sessionClientId: string): number | undefined {
  if (!isListening) {
    isListening = true
    getBridge()?.vod?.onSessionUpdated((session) => take(Object(session) as SessionNews))
  }
  return progress.value.get(sessionClientId)
}

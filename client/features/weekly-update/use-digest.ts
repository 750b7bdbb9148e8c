import { promiseTimeout } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { useRead } from '../../core/service/use-read.ts'
import { getLatestDigest } from './digest.ts'

const POLL_MS = 3_000
const MOST_POLLS = 60

/**
 * The latest digest. While the service is still writing it, it is requested every few seconds, for up to three minutes.
 */
export function useDigest() {
  /** Increases with each start, so that only the latest one continues. */
  let newest = 0
  onScopeDispose(() => newest++)

  async function readWritten() {
    const mine = ++newest
    for (let polls = 0; polls <= MOST_POLLS; polls++) {
      if (polls > 0) await promiseTimeout(POLL_MS)
      if (mine !== newest) break
      const answer = await getLatestDigest()
      if (answer.status !== 'pending') return answer
    }
    return { status: 'error' as const }
  }

  return useRead(readWritten)
}

import { promiseTimeout } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { useRead } from '../../core/service/use-read.ts'
import { getLatestDigest } from './digest.ts'

const POLL_MS = 3_000
const MOST_POLLS = 60

/** The newest digest. While the service is still writing it, it is asked for every few seconds, for three minutes. */
export function useDigest() {
  /** Only the newest question goes on asking. */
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

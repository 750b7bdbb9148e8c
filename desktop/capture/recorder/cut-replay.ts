import type { RecorderPackage, Replay } from '../../platform/game-platform.ts'

export const CUT_TIMEOUT_MS = 15_000

export interface CutTimes {
  pastDurationMs: number
  /** Where the clip ends: so long before the cut. */
  endedAgoMs: number
}

export type CutAnswer =
  | { kind: 'replay'; replay: Replay | undefined }
  | { kind: 'rejected'; error: unknown }
  | { kind: 'timeout' }

/** A clock that is further behind the last name was set back. */
const CLOCK_SET_BACK_MS = 1_000

let lastName = 0

/** Two cuts may begin in the same millisecond, and need a file each. */
function nameClip() {
  const now = Date.now()
  lastName = lastName - now < CLOCK_SET_BACK_MS ? Math.max(now, lastName + 1) : now
  return `kestova-clip-${lastName}`
}

/** Cuts the last moments out of the running buffer. The first answer counts; one that comes later is passed over. */
export function cutReplay(recorder: RecorderPackage, { pastDurationMs, endedAgoMs }: CutTimes): Promise<CutAnswer> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, CUT_TIMEOUT_MS, { kind: 'timeout' })
    const answer = (given: CutAnswer) => {
      clearTimeout(timer)
      resolve(given)
    }
    try {
      const fileName = nameClip()
      const request = { fileName, pastDuration: pastDurationMs, endedAgo: endedAgoMs, timeout: 0 } as const
      recorder
        .captureReplay(request, (replay) => answer({ kind: 'replay', replay }))
        .catch((error: unknown) => answer({ kind: 'rejected', error }))
    } catch (error) {
      clearTimeout(timer)
      reject(error)
    }
  })
}

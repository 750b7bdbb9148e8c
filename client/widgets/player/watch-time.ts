import type { EngagedEntity } from '../../core/analytics/engagement.ts'

/** A larger step between two updates is a jump or an interruption, so it doesn't count. */
const LONGEST_STEP_SEC = 1.5
const SHORTEST_REPORT_MS = 1000

interface WatchedEntity {
  readonly entityId: string
  readonly entityType: EngagedEntity
}

export interface WatchTimeOptions {
  watch: () => WatchedEntity | null | undefined
  reportWatch: (entityId: string, entityType: EngagedEntity, milliseconds: number) => void
}

/** Adds up how much of a clip was really watched, and reports it whenever it stops playing. */
export function createWatchTime({ watch, reportWatch }: WatchTimeOptions) {
  let entity: WatchedEntity | undefined
  let playedSec = 0
  let lastSec: number | undefined

  function flush() {
    const milliseconds = Math.round(playedSec * 1000)
    if (entity && milliseconds >= SHORTEST_REPORT_MS) reportWatch(entity.entityId, entity.entityType, milliseconds)
    entity = lastSec = undefined
    playedSec = 0
  }

  function note({ currentTime, paused }: HTMLVideoElement) {
    const current = paused ? undefined : watch()
    if (!current) return
    if (entity && entity.entityId !== current.entityId) flush()
    entity = current
    const step = currentTime - (lastSec ?? currentTime)
    if (step > 0 && step <= LONGEST_STEP_SEC) playedSec += step
    lastSec = currentTime
  }

  return { note, flush }
}

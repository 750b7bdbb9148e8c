/*
 * Reports where the camera sits whenever a scene event may have moved it and the place really
 * differs from the last one reported. Events lead to a read, at once or after a delay, through one
 * shared timer. Reads are numbered, so a slow answer can't overwrite a newer one.
 */
import type { FrameRegion } from '../../../shared/records/vod.ts'
import { messageOf } from '../../../shared/message-of.ts'
import { sameRegion } from '../../../shared/vod-timeline.ts'
import { findObsCameraRegion } from './camera-region.ts'
import type { ObsClient } from './obs-client.ts'

/** The streamer may still be dragging. */
const AFTER_MOVE_MS = 750
const WAKING_MS = 1500
/**
 * After the first read come up to three more, 1.5 seconds apart. If there is still no picture,
 * null is reported.
 */
const MAX_WAKING_READS = 3

interface Placement {
  atMs: number
  region: FrameRegion | null
}

/** Follows the camera through the scenes of one stream. The first report always comes, even when there is none. */
export function watchCamera(client: ObsClient, report: (placement: Placement) => void): { stop(): void } {
  let timer: NodeJS.Timeout | undefined
  let newestRead = 0
  let last: Placement | undefined

  async function read(atMs: number, earlierReads = 0) {
    const ownRead = ++newestRead
    try {
      // `call` is passed on without its client, so it mustn't depend on `this`.
      const { region, isWaking } = await findObsCameraRegion(client.call)
      if (ownRead !== newestRead) return
      // The time of the event is kept through the rereads, so the placement is dated when the
      // scene changed and not when the camera woke.
      if (isWaking && !region && earlierReads < MAX_WAKING_READS) return readLater(WAKING_MS, atMs, earlierReads + 1)
      if (last && sameRegion(last.region, region)) return
      last = { atMs, region }
      report(last)
    } catch (error) {
      if (ownRead === newestRead && client.isOpen)
        console.warn(`[obs] reading where the camera sits failed: ${messageOf(error)}`)
    }
  }

  function readLater(delayMs: number, atMs: number, earlierReads = 0) {
    // Each new move pushes the read back, so a drag is read once it has rested for 750 ms.
    clearTimeout(timer)
    timer = setTimeout(() => void read(atMs, earlierReads), delayMs)
  }

  function readNow() {
    clearTimeout(timer)
    void read(Date.now())
  }

  const subscriptions = [
    client.on('CurrentProgramSceneChanged', readNow),
    client.on('SceneItemEnableStateChanged', readNow),
    client.on('SceneItemCreated', readNow),
    client.on('SceneItemRemoved', readNow),
    client.on('SceneItemTransformChanged', () => readLater(AFTER_MOVE_MS, Date.now())),
  ]
  readNow()

  return {
    // Clearing the timer isn't enough: a read that is under way could still report, or set the
    // timer again.
    stop() {
      clearTimeout(timer)
      newestRead++ // makes a running read outdated
      for (const unsubscribe of subscriptions) unsubscribe()
    },
  }
}

/*
 * Sends the moments of a recording to the service, those from the game and the social ones on
 * separate paths. The first path makes sure of a session, stores its id with the recording, posts
 * the moments and updates the session. The second needs that stored id and does nothing without
 * it. Both mark the recording as sent only if it still holds what was sent.
 */
import type { VodRecord } from '../../../shared/records/vod.ts'
import type { RecordingImport } from '../vods/recording-import.ts'
import type { VodIndex } from '../vods/vod-index.ts'
import { sentMoments, sentSocialMoments, sessionUpdate } from './sent-moments.ts'
import type { OwnStream, ServerSessions } from './server-sessions.ts'

const BATCH = 500

/** Sends the moments of recordings to the service. After a failure, the next start tries again. */
export interface MomentUploads {
  uploadVodMoments(id: string): Promise<void>
  sendSocialMoments(vod: VodRecord): Promise<void>
}

/** Nothing for a recording of which nobody knows when it was made. */
function streamOf({ sessionClientId, streamStartedMs, segments }: VodRecord): OwnStream | undefined {
  // The start of the stream comes first; the start of the first segment serves only where that is
  // unknown.
  const startedMs = streamStartedMs ?? segments[0]?.t0Ms
  return startedMs === undefined ? undefined : { sessionClientId, startedMs }
}

function batchesOf<Item>(items: readonly Item[]): Item[][] {
  // 1200 items make batches of 500, 500 and 200; an empty list makes none, so nothing is posted.
  const count = Math.ceil(items.length / BATCH)
  return Array.from({ length: count }, (_, batch) => items.slice(batch * BATCH, (batch + 1) * BATCH))
}

export function createMomentUploads({
  server,
  index,
  update,
}: {
  server: ServerSessions
  index: Pick<VodIndex, 'get'>
  update: RecordingImport['update']
}): MomentUploads {
  // Ids of recordings whose social moments are on their way. A second call for one of them returns
  // at once, and the running call looks for newer moments when it is done.
  const sending = new Set<string>()

  /** Answers what did not work. */
  async function upload(vod: VodRecord, stream: OwnStream): Promise<string | undefined> {
    const serverSessionId = await server.ensureSession(stream)
    if (serverSessionId === undefined) return 'server session unavailable'
    // Stored before the moments go out, so the id is kept even when a batch fails. The recording
    // then stays unmarked, and the next attempt posts all batches again.
    await update(vod.id, { serverSessionId })
    for (const batch of batchesOf(sentMoments(vod.moments, stream.startedMs)))
      if (!(await server.postMoments(stream, batch))) return 'moment upload failed'
    const isUpdated = await server.updateSession(stream, sessionUpdate(vod))
    // Markers are synced even when the update was refused; that only decides the answer.
    await server.syncMarkers(stream)
    return isUpdated ? undefined : 'session update failed'
  }

  async function sendSocialMoments(vod: VodRecord): Promise<void> {
    const { id, socialScan, socialMoments = [], socialUploaded, serverSessionId } = vod
    const isScanned = socialScan?.state === 'done' && socialScan.laughterChecked
    const stream = streamOf(vod)
    if (!isScanned || socialUploaded || serverSessionId === undefined || !stream || sending.has(id)) return
    const found = JSON.stringify(socialMoments)
    const isUnchanged = (now: VodRecord) => JSON.stringify(now.socialMoments ?? []) === found
    sending.add(id)
    const moments = sentSocialMoments(socialMoments, vod, stream.startedMs)
    if (await server.replaceSocialMoments(stream, moments))
      await update(id, (now) => (isUnchanged(now) ? { socialUploaded: true } : undefined))
    // Has to come before the call below, which would otherwise find its own id and return.
    sending.delete(id)
    // Read anew, since another scan may have changed the moments meanwhile. Unchanged ones are not
    // sent again here, even after a failure.
    const now = index.get(id)
    if (now && !isUnchanged(now)) await sendSocialMoments(now)
  }

  return {
    async uploadVodMoments(id) {
      const vod = index.get(id)
      const stream = vod && streamOf(vod)
      if (!stream || vod.momentsUploaded) return
      const failure = await upload(vod, stream)
      if (failure) console.warn(`[vod] ${failure} for ${id}; will retry on the next launch`)
      // The stream may have got another recording meanwhile, with other moments.
      else
        await update(id, ({ state, importedAt }) =>
          state === 'ready' && importedAt === vod.importedAt ? { momentsUploaded: true } : undefined,
        )
    },
    sendSocialMoments,
  }
}

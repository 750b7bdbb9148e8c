/*
 * Ties a stream's journal, its session on the service and the import of Twitch's recording to the
 * entries of the recording index. Starts and ends go to the service, while the journal is written
 * by the caller through `journal`. When a recording is ready, storyOf() reads the journal back and
 * places it on that recording. Reports to the service pass mayReport, which compares the signed-in
 * account with the owner in the index, so the index must know a stream before it is reported.
 */
import { type KillCounts, multikillLeastKills } from '../../../shared/game-events/triggers.ts'
import type { VodRecord } from '../../../shared/records/vod.ts'
import { wallMsToVodOffset } from '../../../shared/vod-timeline.ts'
import type { ServiceApi } from '../../service/service-api.ts'
import type { StreamEnd, StreamStart } from '../stream-events.ts'
import { createTwitchImports, type TwitchImportOptions, type TwitchImports } from '../twitch/twitch-imports.ts'
import { resolveTwitchVideo, type TwitchAddresses } from '../twitch/twitch-video.ts'
import type { RecordingImport, StreamStory } from '../vods/recording-import.ts'
import { type VodIndex, vodIdOf } from '../vods/vod-index.ts'
import { createMomentUploads, type MomentUploads } from './moment-uploads.ts'
import { createServerSessions } from './server-sessions.ts'
import { createStreamJournal, joinSessions, type JournalSession, type StreamJournal } from './stream-journal.ts'
import { storyFrom } from './stream-story.ts'

/** What a recording gets from its stream: the journal, the service's side of it, and the broadcaster's copy. */
export interface StreamSessions extends MomentUploads {
  journal: StreamJournal
  /**
   * Nothing when the journal has no files for the vod's stream.
   */
  storyOf(vod: VodRecord): Promise<StreamStory | undefined>
  /** Tells the service who is live. */
  streamStarted(stream: StreamStart): Promise<unknown>
  streamStopped(stream: StreamEnd): Promise<unknown>
  twitchImports: TwitchImports
}

export interface StreamSessionsOptions {
  userData: string
  index: VodIndex
  importer: Pick<RecordingImport, 'update' | 'showProgress' | 'importRecording'>
  service: Pick<ServiceApi, 'call'>
  /** Nothing while nobody is signed in. */
  accountKey: () => string | undefined
  /** The player's own numbers of kills that make a multi-kill. */
  killCounts: () => KillCounts | undefined
  twitch: Pick<TwitchImportOptions, 'isWanted' | 'ffmpegPath' | 'folder' | 'notify' | 'texts'> & {
    addresses: TwitchAddresses
  }
}

export function createStreamSessions(options: StreamSessionsOptions): StreamSessions {
  const { userData, index, importer, service, accountKey, killCounts, twitch } = options
  const journal = createStreamJournal({ userData })
  const server = createServerSessions({
    service,
    mayReport(sessionClientId) {
      const account = accountKey()
      // A stream recorded while signed out may have no owner. Without the first check, undefined
      // would equal undefined, and it would count as the player's own while nobody is signed in.
      return account !== undefined && account === index.get(vodIdOf(sessionClientId))?.accountKey
    },
  })
  /** What happened while a recording ran. It may run on through further streams, which then have none of their own. */
  async function journalOf({ sessionClientId, segments }: VodRecord): Promise<JournalSession | undefined> {
    const streams = await journal.list()
    const own = streams.find((stream) => stream.sessionClientId === sessionClientId)
    if (!own) return undefined
    // A further stream belongs to this recording if it began after the recording's own, at a time
    // that the segments cover, and has an index entry without segments. One that has a recording
    // keeps its story to itself, and one without an entry is left out. If the own start is
    // unknown, Infinity makes the comparison fail and nothing is joined.
    const isRecordedToo = ({ startedMs, ...stream }: JournalSession) =>
      startedMs !== null &&
      startedMs > (own.startedMs ?? Infinity) &&
      wallMsToVodOffset(segments, startedMs) !== undefined &&
      index.get(vodIdOf(stream.sessionClientId))?.segments.length === 0
    // The start and end remain those of the own stream; only moments, games and facecam changes
    // are merged.
    return joinSessions(own, streams.filter(isRecordedToo))
  }

  // Works even if the start never reached the service, as updateSession first ensures the session.
  // The length is in whole seconds, 19,600 ms giving 20, and never negative if the clock was set
  // back.
  const tellEnd = ({ endedMs, ...stream }: StreamEnd) =>
    server.updateSession(stream, {
      endedAt: new Date(endedMs).toISOString(),
      durationSec: Math.max(0, Math.round((endedMs - stream.startedMs) / 1000)),
    })

  return {
    journal,
    async storyOf(vod) {
      const session = await journalOf(vod)
      return session && storyFrom(session, vod, (owGameId) => multikillLeastKills(owGameId, killCounts()))
    },
    // The version goes along only when the session is created; the stream is passed on without it.
    streamStarted: ({ obsVersion, ...stream }) => server.ensureSession(stream, obsVersion),
    streamStopped: tellEnd,
    ...createMomentUploads({ server, index, update: importer.update }),
    twitchImports: createTwitchImports({
      ...twitch,
      index,
      importer,
      accountKey,
      // Live means that the journal is open for this session, so it ends with the journal's
      // stop().
      isLive: (sessionClientId) => journal.activeSessionId() === sessionClientId,
      async archiveOf(stream) {
        // Reports the stream's end first, in case the service hasn't heard of it, and would wait for ever.
        const { streamEndedMs } = index.get(vodIdOf(stream.sessionClientId)) ?? {}
        // Awaited, so that the end is told before the archive is asked for. If telling fails, the
        // question is still put.
        if (streamEndedMs) await tellEnd({ ...stream, endedMs: streamEndedMs })
        return server.twitchArchive(stream)
      },
      resolve: (videoId) => resolveTwitchVideo(twitch.addresses, videoId),
    }),
  }
}

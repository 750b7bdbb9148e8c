import type { MomentCategory, MomentContext } from '../../../shared/moments.ts'
import type { FrameRegion, VodRecord } from '../../../shared/records/vod.ts'
import type { StreamEnd, StreamStart } from '../stream-events.ts'
import type { StreamStory } from './recording-import.ts'

/** A moment of play, as it is noted while a stream runs. Times are epoch milliseconds. */
export interface JournalMoment {
  atMs: number
  category: MomentCategory
  source: 'gep-event'
  owGameId: string
  gameName?: string
  context?: MomentContext
  round?: number
  aceEligible?: true
  countsByRound?: true
}

export interface JournaledStream {
  sessionClientId: string
  startedMs: number | null
  endedMs: number | null
}

/** Notes what happens in a stream, line by line, so that a crash loses nothing. */
export interface StreamJournal {
  start(sessionClientId: string, startedMs: number): void
  stop(endedMs: number): void
  activeSessionId(): string | null
  record(moment: JournalMoment): void
  recordGame(game: { atMs: number; gameName: string }): void
  recordFacecam(change: { atMs: number; region: FrameRegion | null }): void
  list(): readonly JournaledStream[] | Promise<readonly JournaledStream[]>
  remove(sessionClientId: string): unknown
}

/** Fetches a stream that nobody recorded from where it was broadcast. */
export interface TwitchImports {
  streamStarted(stream: StreamStart): unknown
  streamStopped(stream: StreamEnd, isRecording: boolean): unknown
  resume(): unknown
  /** False when there is nothing to fetch. */
  retry(id: string): boolean | Promise<boolean>
  dismiss(id: string): unknown
  stop(): void
}

/** What a recording gets from its stream: the journal, the service's side of it, and the broadcaster's copy. */
export interface StreamSessions {
  journal: StreamJournal
  storyOf(vod: VodRecord): Promise<StreamStory | undefined> | StreamStory | undefined
  /** Tells the service who is live. */
  streamStarted(stream: StreamStart): unknown
  streamStopped(stream: StreamEnd): unknown
  /** Sends the moments of a recording that is ready. */
  uploadVodMoments(id: string): Promise<void>
  sendSocialMoments(vod: VodRecord): unknown
  twitchImports: TwitchImports
}

/*
 * Finds the social moments of a recording by listening to its files in turn, here or through the
 * service. Windows and loudness frames of all files are put together on the recording's time line,
 * loudness lifts are derived from the frames, and both go to `detectSocialMoments`. For a local
 * scan a second model then checks the laughter, which can also be repeated later on its own. What
 * the service heard is kept per recording between attempts, so an interrupted scan needn't send
 * the same files again.
 */
import { existsSync } from 'node:fs'
import { messageOf } from '../../../shared/message-of.ts'
import type { SocialMoment, VodRecord } from '../../../shared/records/vod.ts'
import { vodDurationSec, vodFiles } from '../../../shared/vod-timeline.ts'
import { decodeMonoPcm } from '../../media/sound/decode-pcm.ts'
import { hasSound } from '../../media/tool/probe-streams.ts'
import { hearHere } from './hear-here.ts'
import { Postponed, SAMPLE_RATE, streamStarted, type Hear, type HeardSound } from './hearing.ts'
import { findLoudnessLifts } from './loudness.ts'
import type { SocialClassifier } from './social-classifier.ts'
import { confirmLaughter, detectSocialMoments } from './social-moments.ts'

const MAX_LAUGHTER_SEC = 10

interface RecordingScanOptions {
  ffmpegPath: () => string | undefined
  classifier: SocialClassifier
  /** Says what this machine lacks to run the classifier. */
  findObstacle: () => string | undefined
  /** Has the service listen. */
  hearInCloud: (ffmpegPath: string) => Hear
  isStreaming: () => boolean
}

/** Listens to one recording. */
export interface RecordingScan {
  findMoments(
    vod: VodRecord,
    where: 'local' | 'cloud',
    signal: AbortSignal,
    /** 0 to 1. */
    onProgress: (share: number) => void,
  ): Promise<{ moments: SocialMoment[]; laughterChecked: boolean; segments: string[] }>
  /** Undefined while the laughter model is missing, or when the check fails. It can be repeated later. */
  checkLaughter(
    vod: VodRecord,
    moments: readonly SocialMoment[],
    signal: AbortSignal,
  ): Promise<SocialMoment[] | undefined>
  /** Lets go of what is known of a recording's sound. */
  forget(id: string): void
}

export function createRecordingScan(options: RecordingScanOptions): RecordingScan {
  const { ffmpegPath, classifier, findObstacle, hearInCloud, isStreaming } = options
  /** What the service heard of each file, until it has heard the whole recording. */
  const heardInCloud = new Map<string, Map<string, HeardSound>>()

  // What can't be mended by waiting is a plain error and fails the scan. A classifier that doesn't
  // load is a `Postponed`, so the caller can keep the recording in line until the models are
  // there.
  async function ownEars(ffmpeg: string): Promise<Hear> {
    if (!classifier.isOffered()) throw new Error('this build cannot tell sounds apart')
    const obstacle = findObstacle()
    if (obstacle) throw new Error(obstacle)
    const classify = await classifier.classifier()
    if (!classify) throw new Postponed('the classifier could not be loaded', 'models')
    return hearHere({ ffmpegPath: ffmpeg, classify, isStreaming })
  }

  // The map is registered before any listening, so files heard before an interruption are still
  // known at the next attempt. It stays until `findMoments` succeeds or `forget` is called.
  function cloudEars(ffmpeg: string, id: string): Hear {
    const hear = hearInCloud(ffmpeg)
    const known = heardInCloud.get(id) ?? new Map<string, HeardSound>()
    heardInCloud.set(id, known)
    return async (file, ...controls) => {
      // The start belongs to the key because the offsets in a `HeardSound` count from the start of
      // the recording; the same path at another place needs new ones.
      const key = `${file.startMs}:${file.path}`
      const heard = known.get(key) ?? (await hear(file, ...controls))
      known.set(key, heard)
      return heard
    }
  }

  async function checkLaughter(
    { id, segments }: VodRecord,
    moments: readonly SocialMoment[],
    signal: AbortSignal,
  ): Promise<SocialMoment[] | undefined> {
    if (!classifier.confirmsLaughter()) return [...moments] // there is no second model to check them with
    const files = vodFiles(segments)
    try {
      const laughterIn = await classifier.laughterModel()
      const ffmpeg = ffmpegPath()
      if (!laughterIn || !ffmpeg) return undefined
      return await confirmLaughter(moments, async ({ offsetMs, durationMs }) => {
        signal.throwIfAborted()
        if (isStreaming()) throw streamStarted()
        // Takes the last file that starts at or before the moment, which relies on files in order
        // of time. With files from 0 and 600 s, a moment at 650 s is in the second, and `from` is
        // 50.000.
        const file = files.findLast(({ fromSec }) => fromSec * 1000 <= offsetMs)
        if (!file || !existsSync(file.path)) return undefined
        const from = (offsetMs / 1000 - file.fromSec).toFixed(3)
        // `-ss` stands before `-i`, so ffmpeg seeks in the input instead of decoding everything up
        // to the moment.
        const sound = ['-hide_banner', '-ss', from, '-i', file.path, '-map', '0:a:0']
        const maxSeconds = Math.min(MAX_LAUGHTER_SEC, durationMs / 1000)
        return laughterIn(await decodeMonoPcm(ffmpeg, sound, { sampleRate: SAMPLE_RATE, maxSeconds }))
      })
    } catch (error) {
      // An interruption by a stream ends up here as well: the answer is undefined, not an error,
      // and the moments stay unchecked.
      if (!signal.aborted) console.warn(`[vod] [social] laughter check of ${id} failed: ${messageOf(error)}`)
      return undefined
    }
  }

  return {
    async findMoments(vod, where, signal, onProgress) {
      const ffmpeg = ffmpegPath()
      if (!ffmpeg) throw new Error('no ffmpeg in this build')
      // Places are worked out before missing files are taken out, so the remaining ones keep their
      // offsets in the recording.
      const files = vodFiles(vod.segments).filter(({ path }) => existsSync(path))
      if (files.length === 0) throw new Error('none of the VOD’s files are on disk')
      const hear = where === 'local' ? await ownEars(ffmpeg) : cloudEars(ffmpeg, vod.id)
      const totalSec = vodDurationSec(vod.segments)
      onProgress(0)

      const sounds: HeardSound[] = []
      let heardSec = 0
      for (const { path, fromSec, untilSec } of files) {
        const durationSec = untilSec - fromSec
        const file = { path, startMs: Math.round(fromSec * 1000), durationSec }
        // With 600 s heard, half of a file of 300 s and 1200 s in all, this is (600 + 150) / 1200
        // = 0.625.
        const onShare = (share: number) => onProgress((heardSec + share * durationSec) / Math.max(1, totalSec))
        if (await hasSound(ffmpeg, path)) sounds.push(await hear(file, signal, onShare))
        heardSec += durationSec
      }
      const windows = sounds.flatMap((sound) => sound.windows)
      // Joined in the order of the files, because `findLoudnessLifts` needs frames in order of
      // time.
      const lifts = findLoudnessLifts(sounds.flatMap((sound) => sound.frames))
      const found = detectSocialMoments(windows, lifts, Math.round(totalSec * 1000))
      const confirmed = where === 'cloud' ? found : await checkLaughter(vod, found, signal)
      // `checkLaughter` swallows an abort, so without this line a cancelled scan would return as
      // if it had finished.
      signal.throwIfAborted()
      heardInCloud.delete(vod.id)
      // If the check could not be made, the moments are kept as found, and `laughterChecked` is
      // false so that it can be made up for.
      const moments = confirmed ?? found
      const how = where === 'cloud' ? 'in the cloud' : `(${windows.length} windows)`
      console.log(`[vod] [social] found ${moments.length} social moment(s) in ${vod.id} ${how}`)
      // Names the files that were on disk, with or without sound. The queue compares them with the
      // recording's segments to see whether a scan covers them all.
      return { moments, laughterChecked: confirmed !== undefined, segments: files.map(({ path }) => path) }
    },
    checkLaughter,
    forget: (id) => void heardInCloud.delete(id),
  }
}

import { createNews } from '../../shared/news.ts'
import type { ClipTime } from '../camera/clock-error.ts'
import type { GepService } from '../capture/events/game-event-service.ts'
import { type CapturedClip, type CaptureRequest, processCapturedClip } from '../library/captures/capture-intake.ts'
import { micTracks } from '../media/sound/mic-remix.ts'
import { probeStreams } from '../media/tool/probe-streams.ts'
import type { CameraPart } from './camera.ts'
import type { FollowingPart } from './following.ts'
import type { LibraryPart } from './library.ts'

/** Takes new recordings into the library, with all that is known of the game, its moments and the player's camera. */
export function createClipIntake(
  { library, ffmpegPath }: LibraryPart,
  camera: CameraPart,
  { clipGames, playSessions }: FollowingPart,
  /** Undefined while no game events come. */
  gameEvents: () => GepService | undefined,
) {
  const recorded = createNews()
  const saved = createNews<CapturedClip>()

  /** Finds which of the file's sound tracks holds the microphone alone. */
  async function probeMicTrack(path: string) {
    const ffmpeg = ffmpegPath()
    return ffmpeg ? micTracks(await probeStreams(ffmpeg, path))?.micIndex : undefined
  }
  const attachTracks = (clip: ClipTime) => library.addTracks(clip.clipPath, () => camera.findTracks(clip))

  /** Notes at once what is being played, because the game may have ended before the recording is a file. */
  function start(jobId: string, onKept?: () => void) {
    const events = gameEvents()
    const isShown = events?.playedGame()
    const session = events?.currentSession(isShown)
    const match = events?.currentMatch(isShown)
    const experience = events?.currentUgc(isShown)
    const game = clipGames.resolveClipGame()
    const addToSession = playSessions.clipTaken()
    const hasCamera = camera.isWanted()

    return async (request: CaptureRequest) => {
      const clip = await processCapturedClip(
        {
          ...library.newCaptures,
          currentSession: () => session,
          currentMatch: () => match,
          currentUgc: () => experience,
          resolveGame: () => game,
          collectMoments: (startMs, endMs) => gameEvents()?.collectClipMoments(startMs, endMs, isShown) ?? [],
          traceClipWindow: (trace) => gameEvents()?.traceClipWindow(trace),
          probeMicTrack,
          ...(hasCamera && { attachTracks }),
          onRecorded: recorded.tell,
          onPromoted(path) {
            library.processing.setFile(jobId, path)
            addToSession(path)
            onKept?.()
          },
        },
        request,
      )
      if (clip.ok) saved.tell(clip)
      return clip
    }
  }

  return {
    start,
    /** The recorder has made a file; counted also when that could not be moved into the library. */
    onClipRecorded: recorded.listen,
    /** A new clip is listed, with all that is known of it. */
    onClipSaved: saved.listen,
  }
}

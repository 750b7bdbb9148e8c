/*
 * Turns the time of a new clip into a facecam track cut from the camera's segments. It waits for
 * the footage, finds how far the camera's time is from the clip's, plans the cut on the moved time
 * and has ffmpeg write it. A failure in planning or cutting is logged and answered with undefined,
 * so the clip is merely left without a camera. The camera is kept recording throughout, and old
 * footage is swept afterwards.
 */
import { mkdir, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { FacecamTrack } from '../../shared/records/clip-manifest.ts'
import type { CameraTracks } from '../files/camera-tracks.ts'
import { besideGame } from '../media/camera/beside-game.ts'
import { cutFacecamTrack } from '../media/camera/camera-track.ts'
import type { CameraCapture } from './camera-capture.ts'
import { type ClipTime, measureCameraClockError } from './clock-error.ts'
import type { Footage } from './footage.ts'
import { endOf, planFacecamCut } from './plan-cut.ts'

export interface AttachCameraOptions {
  ffmpegPath: () => string | undefined
  capture: Pick<CameraCapture, 'hearsMicrophone' | 'waitForFootage' | 'whileAttaching'>
  footage: Pick<Footage, 'segments' | 'sweep'>
  tracks: Pick<CameraTracks, 'pathFor'>
  /** The player's own correction between the camera's picture and the game's. */
  timing(): { label: string; offsetMs: number }
}

/** Cuts the camera's recording for a new clip; answers nothing when there is none for it. */
export type AttachCamera = (clip: ClipTime) => Promise<FacecamTrack | undefined>

/** A camera's picture reaches the program so much later than the game's. */
const CAMERA_LEAD_MS = 60
/** A picture that stands still for longer is noticed. */
const NOTICED_HOLD_MS = 100

export function createAttachCamera(options: AttachCameraOptions): AttachCamera {
  const { ffmpegPath, capture, footage, tracks } = options

  /** How much later than the clip's time the camera's own time is to be cut. */
  async function findMove(tool: string, clip: ClipTime) {
    const { label, offsetMs } = options.timing()
    // A larger offset cuts the camera earlier: 0 leaves the lead of 60, 60 gives 0 and 100 gives
    // -40.
    const cameraLeadMs = CAMERA_LEAD_MS - offsetMs
    console.log('[facecam] camera timing', { label, offsetMs, cameraLeadMs })
    // Both are milliseconds and add up: a lead of 60 and a clock error of 700 cut the camera 760
    // ms later.
    return cameraLeadMs + (await findClockError(tool, clip))
  }

  async function measure(tool: string, clip: ClipTime) {
    try {
      // The await matters: a promise returned without it would reject outside this try.
      return await measureCameraClockError(tool, await footage.segments(), clip)
    } catch (error) {
      console.warn('[facecam] the measurement failed', error)
      // Shaped like a measurement without a result, so findClockError falls back to the clock in
      // the same way.
      return { reason: 'failed' }
    }
  }

  async function findClockError(tool: string, clip: ClipTime) {
    const error = capture.hearsMicrophone() ? await measure(tool, clip) : { reason: 'no-microphone' }
    if ('reason' in error) {
      console.log('[facecam] the camera is placed by the clock', error)
      return 0
    }
    const { shiftMs, confidence } = error
    console.log("[facecam] the camera is placed by the clip's voice", { clockErrorMs: shiftMs, confidence })
    return shiftMs
  }

  async function planFor(tool: string, clip: ClipTime) {
    const moveMs = await findMove(tool, clip)
    const clipStartMs = clip.clipStartMs + moveMs
    const clipEndMs = clip.clipEndMs + moveMs
    // The caller has waited only for the clip's own end. A cut moved 760 ms later also needs the
    // 760 ms after it; one moved earlier needs nothing newer.
    if (moveMs > 0) await capture.waitForFootage(clipEndMs)
    // Read again after the wait, as the list used for measuring may lack the newest segment.
    const segments = await footage.segments()
    const plan = planFacecamCut({ segments, clipStartMs, clipEndMs })
    if (!plan) {
      const newest = segments.at(-1)
      console.warn('[facecam] no camera footage covers the clip', {
        segments: segments.length,
        clipStartMs,
        clipEndMs,
        newestSegmentEndMs: newest && endOf(newest),
      })
      return undefined
    }
    const { parts, offsetSec, heldMs, truncated } = plan
    if (truncated)
      console.warn('[facecam] a dropout cut the run short', { coversFromSec: offsetSec, parts: parts.length })
    if (heldMs >= NOTICED_HOLD_MS)
      console.warn('[facecam] the camera stalled; a frame is held across it', { heldMs, parts: parts.length })
    return plan
  }

  async function cut(clip: ClipTime): Promise<FacecamTrack | undefined> {
    const ffmpeg = ffmpegPath()
    if (!ffmpeg) {
      console.warn('[facecam] no bundled ffmpeg — the clip keeps no facecam')
      return undefined
    }
    // Comes before planFor because the measurement listens to this footage too.
    await capture.waitForFootage(clip.clipEndMs)
    const plan = await planFor(ffmpeg, clip).catch((error: unknown) => {
      console.warn('[facecam] could not plan the cut', error)
      return undefined
    })
    if (!plan) return undefined
    const file = tracks.pathFor(clip.clipPath)
    try {
      await mkdir(dirname(file), { recursive: true })
      await besideGame(() => cutFacecamTrack(ffmpeg, plan, file))
      return { file, offsetSec: plan.offsetSec }
    } catch (error) {
      console.warn('[facecam] the cut failed', error)
      // Removes what a broken cut may have left; with force, a file that was never made is no
      // error.
      await rm(file, { force: true })
      return undefined
    }
  }

  return async (clip) => {
    // Spans the waits as well as the cut, so a game that ends meanwhile does not close the camera.
    const track = await capture.whileAttaching(() => cut(clip))
    void footage.sweep()
    return track
  }
}

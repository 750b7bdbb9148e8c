/*
 * Draws the camera over a clip in a work file and then lets the caller's place function swap the
 * result in. Both entry points check the manifest's camera track and then share burn, which picks
 * the source, gathers the settings and leaves the render and the hand-over to burnBeside. A set of
 * clip paths, held by each created service, turns away a second burn of a clip while one is under
 * way. Failures of the render or the hand-over come back as a reason, not as an exception.
 */
import { rm, stat } from 'node:fs/promises'
import { existsSync } from 'node:fs'
import type { FacecamBurnResult } from '../../../shared/bridge/facecam.ts'
import type { FacecamLayout } from '../../../shared/facecam-layout.ts'
import type { ClipManifest, FacecamTrack } from '../../../shared/records/clip-manifest.ts'
import type { CameraTracks } from '../../files/camera-tracks.ts'
import { workFileOf } from '../../files/video-names.ts'
import { besideGame, THREADS_BESIDE_GAME } from './beside-game.ts'
import type { CameraFreeTake } from './camera-free-take.ts'
import { runFacecamBurn, type FindBorderPicture } from './facecam-burn.ts'

/** Puts a burned file in a clip's place. False when it could not; the clip is then as it was. */
export type PlaceBurn = (clipPath: string, burnedFile: string, layout: FacecamLayout) => Promise<boolean>

/** Draws the camera into clips, one burn a clip at a time. */
export interface FacecamBurns {
  burnFacecamIntoClip(clipPath: string, place: PlaceBurn, signal?: AbortSignal): Promise<FacecamBurnResult>
  /** After a capture: burns the camera in if there is one. True when the clip shows it now. */
  maybeBurnFacecam(manifest: ClipManifest, clipPath: string, place: PlaceBurn, signal?: AbortSignal): Promise<boolean>
}

export interface FacecamBurnsOptions {
  ffmpegPath(): string | undefined
  /** The player's present choice. */
  layout(): FacecamLayout
  tracks: CameraTracks
  readManifest(clipPath: string): ClipManifest | undefined
  cameraFreeTake(clipPath: string): CameraFreeTake | undefined
  borderPicturePath: FindBorderPicture
}

/**
 * The camera has to begin before the clip ends: in a clip of 2 seconds an offset of 1.9 is usable
 * and one of 2 is not.
 */
export const hasUsableFacecamTrack = ({ tracks: { facecam } }: ClipManifest, durationSec: number) =>
  Boolean(facecam?.file) && (facecam?.offsetSec ?? 0) < durationSec

export function createFacecamBurns(options: FacecamBurnsOptions): FacecamBurns {
  const { tracks, readManifest, borderPicturePath } = options
  /** Paths of the clips that are being burned. */
  const inFlight = new Set<string>()

  // The path comes from the manifest, so it is looked up on disk only after tracks has accepted
  // it. Both refusals reach the caller as facecam-missing.
  function isTrackThere({ file }: FacecamTrack) {
    if (tracks.holds(file)) return existsSync(file)
    console.warn('[facecam] refusing a facecam path outside the track directory', file)
    return false
  }

  /** Renders beside the clip and hands the result on, unless the clip has changed meanwhile. */
  async function burnBeside(
    clipPath: string,
    render: (output: string) => Promise<void>,
    putInPlace: (output: string) => Promise<boolean>,
  ): Promise<FacecamBurnResult> {
    const output = workFileOf(clipPath, '.facecam')
    // Nothing is awaited between the check in burn and this line, so two calls made together can't
    // both get past it. An await added in between would break that.
    inFlight.add(clipPath)
    try {
      const before = await stat(clipPath)
      try {
        // Has its own try so that a failed render can be told apart; a clip that can't be read
        // before or after it ends in the outer catch as replace-failed.
        await render(output)
      } catch (error) {
        console.warn('[facecam] the facecam burn failed', error)
        return { ok: false, reason: 'render-failed' }
      }
      const after = await stat(clipPath)
      // A different time or size means that the burned file shows an older state of the clip. It
      // is dropped, and place is not called.
      if (after.mtimeMs !== before.mtimeMs || after.size !== before.size) {
        console.warn('[facecam] the clip changed during the burn; keeping it')
        return { ok: false, reason: 'replace-failed' }
      }
      // The await matters: without it the finally block would delete the work file while it is
      // still being put in place.
      return (await putInPlace(output)) ? { ok: true, output: clipPath } : { ok: false, reason: 'replace-failed' }
    } catch (error) {
      console.warn('[facecam] could not burn the facecam into the clip', error)
      return { ok: false, reason: 'replace-failed' }
    } finally {
      inFlight.delete(clipPath)
      await rm(output, { force: true }).catch(() => {}) // the next start's sweep takes it
    }
  }

  async function burn(
    manifest: ClipManifest,
    facecam: FacecamTrack,
    clipPath: string,
    place: PlaceBurn,
    { signal, mostThreads }: { signal?: AbortSignal | undefined; mostThreads?: number } = {},
  ): Promise<FacecamBurnResult> {
    if (inFlight.has(clipPath)) return { ok: false, reason: 'already-running' }
    if (!isTrackThere(facecam)) return { ok: false, reason: 'facecam-missing' }
    const ffmpegPath = options.ffmpegPath()
    if (!ffmpegPath) return { ok: false, reason: 'ffmpeg-missing' }
    // A clip that shows the camera already would get it twice, so its take is the source then.
    // Otherwise the clip itself is, with no window, mute or microphone change.
    const take = manifest.facecamBurnedIn ? options.cameraFreeTake(clipPath) : { file: clipPath }
    if (!take) return { ok: false, reason: 'no-clean-take' }

    // Read once, so that place is told the layout that was drawn even if the player picks another
    // during the render.
    const layout = options.layout()
    const job = {
      source: take.file,
      window: take.window,
      facecam,
      durationSec: manifest.capture.durationSec,
      muteAudio: take.audioStripped,
      layout,
      micGainDelta: take.micGainDelta,
      micMixGain: manifest.tracks.micMixGain,
      borderPicturePath,
      mostThreads,
    }
    // The signal goes to the render alone; place does not receive it.
    const render = (output: string) => runFacecamBurn(ffmpegPath, { ...job, output }, { signal })
    return burnBeside(clipPath, render, (output) => place(clipPath, output, layout))
  }

  return {
    async burnFacecamIntoClip(clipPath, place, signal) {
      const manifest = readManifest(clipPath)
      if (!manifest) return { ok: false, reason: 'no-manifest' }
      const { facecam } = manifest.tracks
      if (!facecam || facecam.fromFrame || !hasUsableFacecamTrack(manifest, manifest.capture.durationSec))
        return { ok: false, reason: 'no-facecam' }
      return burn(manifest, facecam, clipPath, place, { signal })
    },

    async maybeBurnFacecam(manifest, clipPath, place, signal) {
      const { facecam } = manifest.tracks
      if (!facecam || !hasUsableFacecamTrack(manifest, manifest.capture.durationSec) || !existsSync(clipPath))
        return false
      // Unlike a burn on request, this one goes through besideGame with a limit on threads. A
      // failure is logged and the caller just gets false.
      const result = await besideGame(() =>
        burn(manifest, facecam, clipPath, place, { signal, mostThreads: THREADS_BESIDE_GAME }),
      )
      if (!result.ok) console.warn('[facecam] the camera was not burned into the clip', { reason: result.reason })
      return result.ok
    },
  }
}

/*
 * Works out what a template would put on a clip: which overlays and sounds, when, and at which
 * frame size. The planner gathers the clip's moments, its length, the film's measurements and the
 * lengths of the sounds, passes them to the shared planning function, and then looks for images
 * that are missing. Measurements of films are remembered per path for as long as the planner
 * lives. Sounds or images that can't be reached don't stop the plan; flags in the result report
 * them.
 */
import { parse } from 'node:path'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { defined } from '../../../shared/defined.ts'
import { isRealGameName } from '../../../shared/game-title.ts'
import type { PackMoment } from '../../../shared/style-packs/moment-texts.ts'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { type FrameTiming, type PackPlan, planPackOverlays } from '../../../shared/style-packs/planning.ts'
import { frameSizeFor } from '../../../shared/style-packs/timing.ts'
import { type FilePrint, fingerprint, isSamePrint } from '../../files/file-print.ts'
import { sizeOfFilm } from '../../media/clips/picture-size.ts'
import { frameRate, probeStreams } from '../../media/tool/probe-streams.ts'
import type { StyleAssets } from './style-assets.ts'

/** A template for one clip. */
export interface StyledClip {
  clip: LibraryClip
  pack: StylePack
  durationSec: number
  /** The player's name, for texts that show it. */
  handle?: string | undefined
  /** What the player wrote for this clip, by element. */
  perVideoText: Readonly<Record<string, string>>
}

export interface StyleRenderPlan extends PackPlan {
  /**
   * Also true for a muted clip, for which no sound is looked up.
   */
  soundsReachable: boolean
  missingAssetIds: string[]
  missingAssetsReachable: boolean
}

export type PlanStyleRender = (styled: StyledClip) => Promise<StyleRenderPlan>

export interface StylePlannerOptions {
  readManifest(clipPath: string): ClipManifest | undefined
  ffmpegPath(): string | undefined
  assets: StyleAssets
}

/**
 * Stands in when the film can't be measured, so that a plan can still be made.
 */
const USUAL_FRAME = { width: 1920, height: 1080 }
const USUAL_FPS = 30

/** The length for which templates are planned; 0 when it is not known. */
export const clipLength = ({ durationSec = 0 }: LibraryClip, manifest: ClipManifest | undefined) =>
  Math.max(0, manifest?.capture.durationSec || durationSec)

/** How notices call a clip. */
export const displayName = ({ title, filePath }: LibraryClip) => title || parse(filePath).name

/** The game's own moments. For a clip that was only found, the markers say more than a manifest made afterwards. */
function momentsOf({ markers }: LibraryClip, manifest: ClipManifest | undefined): readonly PackMoment[] {
  if (manifest && !manifest.capture.seeded) return manifest.moments
  // An empty list of markers still wins over the manifest, because ?? passes on null and undefined
  // alone.
  return markers ?? manifest?.moments ?? []
}

export function createStylePlanner({ readManifest, ffmpegPath, assets }: StylePlannerOptions): PlanStyleRender {
  /** Looking through a film takes a while, and players try one template after another. */
  const known = new Map<string, { print: FilePrint | undefined; film: FrameTiming }>()

  async function filmOf(path: string): Promise<FrameTiming> {
    // Taken before the film is probed. If the file changes meanwhile, the entry carries the old
    // print and the next call measures again.
    const print = fingerprint(path)
    const entry = known.get(path)
    if (entry && isSamePrint(entry.print, print)) return entry.film
    const ffmpeg = ffmpegPath()
    const probe = ffmpeg ? await probeStreams(ffmpeg, path) : undefined
    const size = ffmpeg ? await sizeOfFilm(ffmpeg, path, probe) : undefined
    // Size and rate fall back separately: a film of known size but unknown rate keeps its size and
    // gets 30.
    const film = { ...(size ?? USUAL_FRAME), fps: (probe && frameRate(probe)) ?? USUAL_FPS }
    // A guessed size isn't remembered, so the film is measured again once ffmpeg is there or the
    // file can be read.
    if (size) known.set(path, { print, film })
    return film
  }

  async function frameOf(clip: LibraryClip, { format }: StylePack): Promise<FrameTiming> {
    // The template's format decides the final size, while the rate stays that of the film.
    const { fps, ...size } = await filmOf(clip.filePath)
    return { ...frameSizeFor(format, size), fps }
  }

  return async ({ clip, pack, durationSec, handle, perVideoText }) => {
    const manifest = readManifest(clip.filePath)
    // Both are slow and independent, so they run side by side. The empty map of a muted clip means
    // "no sounds", whereas undefined means that the lengths couldn't be had.
    const [frame, soundLengths] = await Promise.all([
      frameOf(clip, pack),
      clip.muted ? new Map<string, number>() : assets.resolveStyleSounds(pack),
    ])
    const planned = defined({
      durationSec,
      muted: clip.muted,
      handle,
      gameName: [manifest?.game?.name, clip.game].find(isRealGameName),
      ugcName: clip.ugc?.name,
      perVideoText,
    })
    const plan = planPackOverlays(momentsOf(clip, manifest), pack, planned, frame, soundLengths)
    // Undefined means that the check itself failed. It becomes an empty list plus a false flag, so
    // "none missing" and "not known" stay apart.
    const missing = await assets.probeMissingAssets(plan.overlays)
    return {
      ...plan,
      soundsReachable: soundLengths !== undefined,
      missingAssetIds: missing ?? [],
      missingAssetsReachable: missing !== undefined,
    }
  }
}

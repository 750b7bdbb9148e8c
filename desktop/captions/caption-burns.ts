import { rm } from 'node:fs/promises'
import type { CaptionBurn } from '../../shared/bridge/captions.ts'
import type { CaptionStyle } from '../../shared/captions/caption-style.ts'
import { resolveCaptionStyle } from '../../shared/captions/resolved-style.ts'
import type { ClipManifest, ManifestCaption } from '../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../shared/records/library.ts'
import { refused } from '../../shared/refused.ts'
import { type FilePrint, fingerprint, isSamePrint } from '../files/file-print.ts'
import { isDiskFull } from '../files/free-bytes.ts'
import { workFileOf } from '../files/video-names.ts'
import { sizeOfFilm } from '../media/clips/picture-size.ts'
import { HIGH_QUALITY_ENCODE } from '../media/composition/composition.ts'
import { runComposite } from '../media/composition/run-composite.ts'
import { applyMicGain } from '../media/sound/mic-remix.ts'
import { pictureFacts, probeStreams } from '../media/tool/probe-streams.ts'
import type { WriteCaptionLayer } from './caption-layers.ts'

/** Draws captions into the picture of clips, one burn a clip at a time. */
export interface CaptionBurns {
  /** Makes a new clip, or puts the new picture in the clip's place; its original is kept. */
  burn(clip: LibraryClip, replace: boolean): Promise<CaptionBurn>
  /** The burn that is under way, if there is one. */
  running(clipId: string): Promise<CaptionBurn> | undefined
}

/** The part of the clip library that burns read from and give their results to. */
interface BurnedClips {
  findClip(clipId: string): LibraryClip | undefined
  readManifest(clipPath: string): ClipManifest | undefined
  readClip<T>(clipId: string, work: (signal: AbortSignal) => Promise<T>): Promise<T>
  /** The clean picture of a clip whose captions are part of it. */
  captionOriginalFor(clip: LibraryClip): string | undefined
  originalMicGainDelta(clip: LibraryClip): number | undefined
  /** Does nothing if the clip has changed since it was read. */
  replaceClipWithBurn(
    clipId: string,
    burnedFile: string,
    from: { seen: FilePrint | undefined; captions: readonly ManifestCaption[] },
  ): Promise<boolean>
  /** Answers where the copy is; nothing when it could not be added. */
  addCaptionedCopy(clip: LibraryClip, burnedFile: string, manifest: ClipManifest): Promise<string | undefined>
}

export interface CaptionBurnsOptions {
  clips: BurnedClips
  ffmpegPath: () => string | undefined
  usualStyle(): CaptionStyle
  writeLayer: WriteCaptionLayer
}

const USUAL_FRAME = { width: 1920, height: 1080 }

export function createCaptionBurns(options: CaptionBurnsOptions): CaptionBurns {
  const { clips, ffmpegPath, usualStyle, writeLayer } = options
  const inFlight = new Map<string, Promise<CaptionBurn>>()

  /** False when there is nothing to draw. */
  async function render(
    ffmpeg: string,
    clip: LibraryClip,
    manifest: ClipManifest,
    output: string,
    signal: AbortSignal,
  ) {
    const original = clips.captionOriginalFor(clip)
    const input = original ?? clip.filePath
    const probe = await probeStreams(ffmpeg, input)
    const frame = (await sizeOfFilm(ffmpeg, input, probe)) ?? USUAL_FRAME
    const style = resolveCaptionStyle(manifest.captionStyle ?? usualStyle())
    const captions = await writeLayer(ffmpeg, { cues: manifest.captions, style, frame })
    if (!captions) return false
    try {
      const encode = { ...frame, ...HIGH_QUALITY_ENCODE, ...(probe && pictureFacts(probe)) }
      const isMuted = original !== undefined && clip.muted // the original still has its sound
      const audio = { mode: isMuted ? 'mute' : 'copy' } as const
      const job = { input, output, layers: [captions.layer], audio, encode }
      await runComposite(ffmpeg, job, probe?.durationSec ?? manifest.capture.durationSec, { signal })
      if (original && !isMuted) {
        const gain = { delta: clips.originalMicGainDelta(clip), gain: manifest.tracks.micMixGain }
        await applyMicGain(ffmpeg, { path: output, ...gain }, { signal })
      }
      return true
    } finally {
      await captions.remove().catch(() => {}) // a few kilobytes
    }
  }

  async function burnBeside(id: string, replace: boolean, signal: AbortSignal): Promise<CaptionBurn | 'clip-changed'> {
    const clip = clips.findClip(id)
    const ffmpeg = ffmpegPath()
    if (!clip) return refused('no-clip')
    if (!ffmpeg) return refused('ffmpeg-missing')
    const { filePath } = clip
    const seen = fingerprint(filePath)
    const manifest = clips.readManifest(filePath)
    if (!manifest) return refused('no-manifest')
    const output = workFileOf(filePath, '.captions')
    async function failed(error: unknown) {
      console.warn('[captions] the caption burn failed', error)
      await rm(output, { force: true })
      return refused(isDiskFull(error) ? 'disk-full' : 'render-failed')
    }
    try {
      if (!(await render(ffmpeg, clip, manifest, output, signal))) return refused('no-captions')
    } catch (error) {
      return failed(error)
    }
    const isChanged = () => !isSamePrint(seen, fingerprint(filePath))
    if (replace) {
      const { captions } = manifest
      if (await clips.replaceClipWithBurn(id, output, { seen, captions }))
        return { ok: true, output: filePath, replaced: true }
      if (isChanged()) console.warn('[captions] the clip changed during the burn; keeping it')
      await rm(output, { force: true })
      return refused('replace-failed')
    }
    if (isChanged()) {
      await rm(output, { force: true })
      return 'clip-changed'
    }
    try {
      const copy = await clips.addCaptionedCopy(clip, output, manifest)
      return copy ? { ok: true, output: copy } : refused('render-failed')
    } catch (error) {
      return failed(error)
    }
  }

  /**
   * Starts over when the clip has changed meanwhile, for instance because it was trimmed: its captions are at other
   * times then.
   */
  async function burnLatest(id: string, replace: boolean): Promise<CaptionBurn> {
    const burn = await clips.readClip(id, (signal) => burnBeside(id, replace, signal))
    return burn === 'clip-changed' ? burnLatest(id, replace) : burn
  }

  return {
    async burn({ id }, replace) {
      if (inFlight.has(id)) return refused('already-running')
      const burn = burnLatest(id, replace)
      inFlight.set(id, burn)
      try {
        return await burn
      } finally {
        inFlight.delete(id)
      }
    },
    running: (clipId) => inFlight.get(clipId),
  }
}

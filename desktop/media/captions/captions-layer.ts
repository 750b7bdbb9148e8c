import { readFile, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { ResolvedCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import type { Size } from '../composition/checks.ts'
import type { CaptionsLayer } from '../composition/composition.ts'
import { argList } from '../tool/arg-list.ts'
import { runFfmpeg } from '../tool/run-ffmpeg.ts'
import { captionDocument } from './caption-document.ts'
import { type DrawCaptions, writeCaptionFilm } from './caption-film.ts'
import { pageLikeFont } from './page-like-font.ts'

/** Captions as a layer of a composition, in a folder of their own until the job is done. */
export interface WrittenCaptions {
  layer: CaptionsLayer
  remove(): Promise<void>
}

export interface CaptionsToWrite {
  ffmpegPath: string
  /** Makes the job's folder. */
  makeFolder(): Promise<string>
  cues: readonly ManifestCaption[]
  style: ResolvedCaptionStyle
  /** The size of the picture. */
  frame: Size
  /** The font's own file; without one the system's fonts stand in. */
  fontFile?: string | undefined
  /**
   * Draws them as the studio shows them. If it fails, the media tool draws them by itself, which looks a little
   * different.
   */
  draw?: DrawCaptions | undefined
}

const PACK_TIMEOUT_MS = 30_000

async function writeFont(fontFile: string, folder: string) {
  const file = join(folder, basename(fontFile))
  try {
    await writeFile(file, pageLikeFont(await readFile(fontFile)))
    return file
  } catch (error) {
    console.warn('[captions] a font could not be used', error)
    return undefined
  }
}

/**
 * Packs captions and their font into one film file without a picture. On Windows, the tool can't open subtitle and font
 * files whose path has a letter such as "é", as many user names do, but it can open films.
 */
async function pack(ffmpegPath: string, captions: string, font: string | undefined, output: string) {
  const attached = font ? argList`-attach ${font} -metadata:s:t mimetype=application/x-truetype-font` : []
  const args = [...argList`-y -i ${captions}`, ...attached, ...argList`-c copy ${output}`]
  await runFfmpeg(ffmpegPath, args, PACK_TIMEOUT_MS, 'captions')
}

async function film(folder: string, { cues, style, frame, draw }: CaptionsToWrite): Promise<CaptionsLayer | undefined> {
  if (!draw) return undefined
  const source = join(folder, 'captions.png')
  try {
    await writeCaptionFilm(source, cues, { style, frame, draw })
    return { kind: 'captions', source, isFilm: true }
  } catch (error) {
    console.warn('[captions] no page drew the captions; the media tool writes them', error)
    return undefined
  }
}

async function text(folder: string, { ffmpegPath, cues, style, frame, fontFile }: CaptionsToWrite) {
  const [document, source] = [join(folder, 'captions.ass'), join(folder, 'captions.mkv')]
  await writeFile(document, captionDocument(cues, style, frame))
  await pack(ffmpegPath, document, fontFile && (await writeFont(fontFile, folder)), source)
  return { kind: 'captions', source } as const
}

/** Nothing when there is no text to draw. */
export async function writeCaptionsLayer(captions: CaptionsToWrite): Promise<WrittenCaptions | undefined> {
  if (captions.cues.every((cue) => cue.text.trim() === '')) return undefined
  const folder = await captions.makeFolder()
  return {
    layer: (await film(folder, captions)) ?? (await text(folder, captions)),
    remove: () => rm(folder, { recursive: true, force: true }),
  }
}

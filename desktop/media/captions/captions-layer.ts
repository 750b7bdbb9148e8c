import { readFile, rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { ResolvedCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import type { Size } from '../composition/checks.ts'
import type { CaptionsLayer } from '../composition/composition.ts'
import { captionDocument } from './caption-document.ts'
import { pageLikeFont } from './page-like-font.ts'

/** Captions as a layer of a composition, in a folder of their own until the job is done. */
export interface WrittenCaptions {
  layer: CaptionsLayer
  remove(): Promise<void>
}

export interface CaptionsToWrite {
  /** Makes the job's folder. */
  makeFolder(): Promise<string>
  cues: readonly ManifestCaption[]
  style: ResolvedCaptionStyle
  /** The size of the picture. */
  frame: Size
  /** The font's own file; without one the system's fonts stand in. */
  fontFile?: string | undefined
}

async function writeFont(fontFile: string, folder: string) {
  try {
    await writeFile(join(folder, basename(fontFile)), pageLikeFont(await readFile(fontFile)))
  } catch (error) {
    console.warn('[captions] a font could not be used', error)
  }
}

/** Nothing when there is no text to draw. */
export async function writeCaptionsLayer(captions: CaptionsToWrite): Promise<WrittenCaptions | undefined> {
  const { makeFolder, cues, style, frame, fontFile } = captions
  if (cues.every(({ text }) => text.trim() === '')) return undefined
  const document = captionDocument(cues, style, frame)
  const jobFolder = await makeFolder()
  const source = join(jobFolder, 'captions.ass')
  await writeFile(source, document)
  if (fontFile) await writeFont(fontFile, jobFolder)
  return {
    layer: { kind: 'captions', source, fontsDir: jobFolder },
    remove: () => rm(jobFolder, { recursive: true, force: true }),
  }
}

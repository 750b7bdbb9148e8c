import { readFile } from 'node:fs/promises'
import type { DrawnCaption } from '../../shared/captions/drawn-captions.ts'
import type { DrawCaptions } from '../media/captions/caption-film.ts'
import type { DesktopRuntime } from '../runtime/runtime.ts'
import type { CaptionFonts } from './caption-fonts.ts'

export interface CaptionPainterOptions {
  openPage: DesktopRuntime['openUnseenPage']
  fonts: Pick<CaptionFonts, 'faceOf'>
  language(): string
}

/** The font for letters that the caption's own one lacks. The system's fonts come after it. */
const SECOND_FONT = 'Uncut Sans'
const CAPTIONS_AT_A_TIME = 12

/** Has captions drawn by a page, as the studio's page shows them: with the same letters, lines and emoji. */
export function createCaptionPainter({ openPage, fonts, language }: CaptionPainterOptions): DrawCaptions {
  async function fontOf(family: string, wanted: number) {
    const face = await fonts.faceOf(family, wanted)
    return face ? [{ family, weight: face.weight, data: await readFile(face.file, 'base64') }] : []
  }

  return async function* draw(canvas, looks) {
    const { fontFamily, fontWeight } = canvas.style
    const families = [...new Set([fontFamily, SECOND_FONT])]
    const faces = await Promise.all(families.map((family) => fontOf(family, fontWeight)))
    const page = await openPage('/pages/captions.html')
    try {
      await page.ask('prepareCaptions', { ...canvas, language: language(), fonts: faces.flat() })
      for (let from = 0; from < looks.length; from += CAPTIONS_AT_A_TIME)
        yield* await page.ask<(DrawnCaption | null)[]>('drawCaptions', looks.slice(from, from + CAPTIONS_AT_A_TIME))
    } finally {
      await page.close()
    }
  }
}

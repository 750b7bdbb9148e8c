import type { CaptionStyle } from '../../../shared/captions/caption-style.ts'

export type FontWeight = NonNullable<CaptionStyle['fontWeight']>

export const FONT_WEIGHTS: readonly FontWeight[] = [400, 500, 600, 700]

/** The fonts that come with Kestova, in the order in which players choose among them. */
const PACKAGED_FONTS: Readonly<Record<string, readonly FontWeight[]>> = {
  'Uncut Sans': FONT_WEIGHTS,
  Inter: FONT_WEIGHTS,
  Poppins: FONT_WEIGHTS,
  Montserrat: FONT_WEIGHTS,
  Roboto: [400, 500, 700],
}
export const PACKAGED_FAMILIES: readonly string[] = Object.keys(PACKAGED_FONTS)

const USUAL_WEIGHTS: readonly FontWeight[] = [400, 700]
/** Players upload one file a font. */
const OWN_FONT_WEIGHTS: readonly FontWeight[] = [400]

export const weightsOf = (family: string, isOwnFont: boolean) =>
  isOwnFont ? OWN_FONT_WEIGHTS : (PACKAGED_FONTS[family] ?? USUAL_WEIGHTS)

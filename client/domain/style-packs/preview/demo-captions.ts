import { CAPTION_EFFECTS, type CaptionEffect } from '../../../../shared/captions/caption-style.ts'
import { splitCueLines } from '../../../../shared/captions/cue-lines.ts'
import { type ResolvedCaptionStyle, resolveCaptionStyle } from '../../../../shared/captions/resolved-style.ts'
import { timeCueWords } from '../../../../shared/captions/timed-words.ts'
import type { ManifestCaption } from '../../../../shared/records/clip-manifest.ts'
import type { PackCaptions } from '../../../../shared/style-packs/pack.ts'

/** A caption that nobody said, to show how a template writes. */

export const DEMO_CAPTION_SEC = 3

export const demoCaptionCues = (text: string, wordsPerLine: number): ManifestCaption[] =>
  splitCueLines([{ startSec: 0, endSec: DEMO_CAPTION_SEC, text }], wordsPerLine)

/** The line of that second and its spoken word; the captions begin anew when they end. */
export function demoCaptionAt(cues: readonly ManifestCaption[], sec: number) {
  const at = ((sec % DEMO_CAPTION_SEC) + DEMO_CAPTION_SEC) % DEMO_CAPTION_SEC
  const line = cues.findLast(({ startSec }) => startSec <= at) ?? cues[0]
  if (!line) return undefined
  const words = timeCueWords(line)
  const spoken = words.findIndex(({ endSec }) => endSec > at)
  return { text: line.text, activeWord: spoken < 0 ? words.length - 1 : spoken }
}

/** How a template's captions look, with nothing left open. */
export function packCaptionLook(captions: PackCaptions): ResolvedCaptionStyle {
  const { enabled: _on, keepUncaptioned: _copy, micOnly: _mic, layer: _layer, ...style } = captions
  return resolveCaptionStyle(style)
}

/** What an effect needs to be seen. */
const LOOK_EFFECT_DEFAULTS: Readonly<Partial<Record<CaptionEffect, Partial<PackCaptions>>>> = {
  shadow: { shadowPx: 4 },
  box: { backgroundOpacity: 0.62 },
}

/** The changes that give captions these effects and no others. */
export const lookEffectDefaults = (
  effects: readonly CaptionEffect[],
  captions: PackCaptions,
): Partial<PackCaptions> => ({
  ...Object.fromEntries(
    effects
      .flatMap((effect) => Object.entries(LOOK_EFFECT_DEFAULTS[effect] ?? {}))
      .filter(([name]) => !Object.hasOwn(captions, name)),
  ),
  look: CAPTION_EFFECTS.filter((effect) => effects.includes(effect)),
})

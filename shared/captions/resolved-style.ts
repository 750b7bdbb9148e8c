/*
 * Turns a stored caption style, which may be partial, old or absent, into one with every field
 * set. The stored style is parsed first, its preset supplies the missing values, and its own
 * values go on top. The effects come last, because they depend on the merged background, outline
 * and shadow values when the style doesn't list them itself.
 */
import {
  CAPTION_EFFECTS,
  CAPTION_PRESETS,
  type CaptionEffect,
  type CaptionPreset,
  type CaptionStyle,
  parseCaptionStyle,
  type SingleLook,
} from './caption-style.ts'

/** A caption style in which nothing is left open. Sizes count on a frame of the usual height. */
export type ResolvedCaptionStyle = Required<Omit<CaptionStyle, 'preset' | 'look'>> & { look: CaptionEffect[] }

/**
 * Values that all presets share. Each preset spreads them first, so a preset can override one by
 * naming it after the spread.
 */
const common = {
  uppercase: false,
  italic: false,
  colorOpacity: 1,
  lookIntensity: 1,
  outlineColor: '#000000',
  backgroundColor: '#000000',
  align: 'center',
  position: 'bottom',
  offsetXPercent: 0,
  offsetYPercent: 0,
  boxWidthPercent: 0.8,
  karaoke: false,
  karaokeColor: '#2CDDB9',
  animation: 'none',
  maxWordsPerLine: 0,
} as const

/**
 * These objects are shared by all callers, so nothing may change them in place.
 */
export const captionPresets: Readonly<Record<CaptionPreset, ResolvedCaptionStyle>> = {
  'bold-pop': {
    ...common,
    fontFamily: 'Uncut Sans',
    fontSizePx: 64,
    fontWeight: 700,
    color: '#FFFFFF',
    look: ['outline', 'shadow'],
    outlineWidthPx: 5,
    shadowPx: 2,
    backgroundOpacity: 0,
    marginVerticalPercent: 0.1,
  },
  outline: {
    ...common,
    fontFamily: 'Uncut Sans',
    fontSizePx: 56,
    fontWeight: 600,
    color: '#FFFFFF',
    look: ['outline'],
    outlineWidthPx: 3,
    shadowPx: 0,
    backgroundOpacity: 0,
    marginVerticalPercent: 0.08,
  },
  minimal: {
    ...common,
    fontFamily: 'Inter',
    fontSizePx: 48,
    fontWeight: 500,
    color: '#FFFFFF',
    look: ['shadow'],
    outlineWidthPx: 0,
    shadowPx: 2,
    backgroundOpacity: 0,
    marginVerticalPercent: 0.06,
  },
  boxed: {
    ...common,
    fontFamily: 'Uncut Sans',
    fontSizePx: 48,
    fontWeight: 600,
    color: '#DDFFF8',
    look: ['box'],
    outlineWidthPx: 0,
    shadowPx: 0,
    backgroundOpacity: 0.62,
    marginVerticalPercent: 0.06,
  },
}

/**
 * Filtering the full list, not the given one, yields a fixed order and drops duplicates.
 */
const inOrder = (effects: readonly CaptionEffect[]) => CAPTION_EFFECTS.filter((effect) => effects.includes(effect))

/**
 * A single look brings a shadow along only if it is an outline or a box and shadowPx is above 0.
 * Glow with shadowPx 3 stays just glow.
 */
function effectsForLook(look: SingleLook, { shadowPx }: Pick<ResolvedCaptionStyle, 'shadowPx'>): CaptionEffect[] {
  if (look === 'plain') return []
  const casts = shadowPx > 0 && (look === 'outline' || look === 'box')
  return casts ? inOrder([look, 'shadow']) : [look]
}

/** The effects of a style that was stored before looks had names, or that names none. */
function effectsOfOldStyle(preset: ResolvedCaptionStyle, style: Omit<ResolvedCaptionStyle, 'look'>): CaptionEffect[] {
  // The order of these checks matters: a visible background makes a box of any preset, even one
  // that has none itself.
  if (style.backgroundOpacity > 0) return effectsForLook('box', style)
  if (!preset.look.includes('box')) return effectsForLook(preset.look.includes('outline') ? 'outline' : 'shadow', style)
  // Reached only by a box preset whose background was turned off: it falls back to its outline,
  // then its shadow, then nothing.
  if (style.outlineWidthPx > 0) return effectsForLook('outline', style)
  return effectsForLook(style.shadowPx > 0 ? 'shadow' : 'plain', style)
}

/** Fills in what a stored style leaves open, from its preset. */
export function resolveCaptionStyle(stored?: CaptionStyle | null): ResolvedCaptionStyle {
  // Values that can't be parsed at all count as an empty style, which means the first preset.
  const { preset: name = CAPTION_PRESETS[0], look, ...own } = parseCaptionStyle(stored) ?? {}
  const preset = captionPresets[name]
  // A copy, so that a caller who changes the look array doesn't change the preset for everyone.
  if (!stored) return structuredClone(preset)
  const style = { ...preset, ...own }
  // A list is taken as it is, even an empty one; a single name or no look at all still has to be
  // turned into effects.
  if (Array.isArray(look)) return { ...style, look }
  return { ...style, look: look ? effectsForLook(look, style) : effectsOfOldStyle(preset, style) }
}

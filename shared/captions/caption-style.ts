import { z } from 'zod'
import { isRecord } from '../is-record.ts'

/** How captions look. A stored field that is not valid is left out; what is left out takes the preset's value. */
export interface CaptionStyle {
  preset?: CaptionPreset
  fontFamily?: string
  fontSizePx?: number
  fontWeight?: 400 | 500 | 600 | 700
  uppercase?: boolean
  italic?: boolean
  color?: string
  colorOpacity?: number
  /** One look, or the effects of which it is made. */
  look?: SingleLook | CaptionEffect[]
  lookIntensity?: number
  outlineColor?: string
  outlineWidthPx?: number
  shadowPx?: number
  backgroundColor?: string
  backgroundOpacity?: number
  align?: 'left' | 'center' | 'right'
  position?: 'top' | 'middle' | 'bottom'
  marginVerticalPercent?: number
  offsetXPercent?: number
  offsetYPercent?: number
  boxWidthPercent?: number
  karaoke?: boolean
  karaokeColor?: string
  animation?: 'none' | 'pop' | 'fade' | 'rise'
  maxWordsPerLine?: number
}

/** From the lowest layer to the highest. */
export const CAPTION_EFFECTS = ['box', 'glow', 'outline', 'shadow'] as const
const SINGLE_LOOKS = ['outline', 'shadow', 'box', 'plain', 'glow'] as const
export type CaptionEffect = (typeof CAPTION_EFFECTS)[number]
export type SingleLook = (typeof SINGLE_LOOKS)[number]

/** In the order in which players choose among them; the first is the usual one. */
export const CAPTION_PRESETS = ['bold-pop', 'outline', 'minimal', 'boxed'] as const
export type CaptionPreset = (typeof CAPTION_PRESETS)[number]

const FORMER_PRESETS = new Map([
  ['clean', 'outline'],
  ['impact', 'bold-pop'],
  ['karaoke', 'bold-pop'],
  ['topline', 'minimal'],
])

export const captionPreset = z
  .string()
  .transform((name) => FORMER_PRESETS.get(name) ?? name)
  .pipe(z.enum(CAPTION_PRESETS))
const flag = z.boolean()
const color = z.string().regex(/^#[0-9a-f]{6}$/i, 'expected #RRGGBB')
const within = (least: number, most: number) => z.number().min(least).max(most)

const effects = z
  .array(z.enum(CAPTION_EFFECTS))
  .refine((list) => new Set(list).size === list.length, 'name each effect once')
  .transform((list) => CAPTION_EFFECTS.filter((effect) => list.includes(effect)))

/** In the order in which the fields are stored. */
export const captionStyleFields: { [Name in keyof CaptionStyle]-?: z.ZodType<NonNullable<CaptionStyle[Name]>> } = {
  preset: captionPreset,
  // The font's name becomes part of a subtitle header, where these characters end a field.
  fontFamily: z
    .string()
    .max(64)
    .regex(/^[^,;:{}\r\n]+$/)
    .refine((name) => name.trim() !== '')
    .transform((name) => name.trim()),
  fontSizePx: within(8, 400),
  fontWeight: z.literal([400, 500, 600, 700]),
  uppercase: flag,
  italic: flag,
  color,
  colorOpacity: within(0, 1),
  look: z.union([z.enum(SINGLE_LOOKS), effects]),
  lookIntensity: within(0, 1),
  outlineColor: color,
  outlineWidthPx: within(0, 40),
  shadowPx: within(0, 40),
  backgroundColor: color,
  backgroundOpacity: within(0, 1),
  align: z.enum(['left', 'center', 'right']),
  position: z.enum(['top', 'middle', 'bottom']),
  marginVerticalPercent: within(0, 0.45),
  offsetXPercent: within(-0.5, 0.5),
  offsetYPercent: within(-0.5, 0.5),
  boxWidthPercent: within(0.2, 1),
  karaoke: flag,
  karaokeColor: color,
  animation: z.enum(['none', 'pop', 'fade', 'rise']),
  maxWordsPerLine: z.int().min(0).max(8),
}

/** Keeps of a stored style what is valid; nothing for a value that is no record. */
export function parseCaptionStyle(stored: unknown): CaptionStyle | undefined {
  if (!isRecord(stored)) return undefined
  const kept = Object.entries(captionStyleFields).flatMap(([name, schema]) => {
    const { success, data } = schema.safeParse(stored[name])
    return success ? [[name, data]] : []
  })
  const style: CaptionStyle = Object.fromEntries(kept)
  // Older styles knew only bold or not.
  if (style.fontWeight === undefined && typeof stored['bold'] === 'boolean')
    style.fontWeight = stored['bold'] ? 700 : 400
  return style
}

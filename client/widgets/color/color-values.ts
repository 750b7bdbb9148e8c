import { clamp } from '../../../shared/clamp.ts'

export interface HsvColor {
  /** In degrees, from 0 to 360. */
  readonly h: number
  /** From 0 to 1, like `v`. */
  readonly s: number
  readonly v: number
}

// prettier-ignore
export const SUGGESTED_COLORS = [
  '#DDFFF8', '#FFD60A', '#F2412C', '#2CDDB9', '#F22C95', '#D4DF2C', '#7F2CDD', '#001417',
] as const

/** Reads a typed colour, with six or three digits, with or without "#". Returns it as "#RRGGBB". */
export function normalizeHexColor(text: string): string | undefined {
  const digits = text.trim().replace(/^#/, '').toUpperCase()
  if (/^[\dA-F]{6}$/.test(digits)) return `#${digits}`
  if (/^[\dA-F]{3}$/.test(digits)) return `#${[...digits].map((digit) => digit + digit).join('')}`
  return undefined
}

/** "#RRGGBB", or "#RRGGBBAA" if it is transparent. */
export function joinOpacity(color: string, opacity: number): string {
  const byte = Math.round(clamp(opacity) * 255)
  return `${color}${byte < 255 ? byte.toString(16).padStart(2, '0') : ''}`.toUpperCase()
}

/** The opacity is rounded to hundredths, as players set it. */
export function splitOpacity(value: string): { color: string; opacity: number } {
  const digits = /^#[\da-f]{6}([\da-f]{2})$/i.exec(value)?.[1]
  const opacity = digits ? Math.round((Number.parseInt(digits, 16) / 255) * 100) / 100 : 1
  return { color: value.slice(0, 7).toUpperCase(), opacity }
}

export function hexToHsv(text: string): HsvColor {
  const hex = normalizeHexColor(text) ?? '#FFFFFF'
  const channel = (at: number) => Number.parseInt(hex.slice(at, at + 2), 16) / 255
  const [r, g, b] = [channel(1), channel(3), channel(5)]
  const max = Math.max(r, g, b)
  const range = max - Math.min(r, g, b)

  let sector = 0
  if (range > 0) {
    if (max === r) sector = ((g - b) / range) % 6
    else if (max === g) sector = (b - r) / range + 2
    else sector = (r - g) / range + 4
  }
  return { h: (sector * 60 + 360) % 360, s: max === 0 ? 0 : range / max, v: max }
}

export function hsvToHex({ h, s, v }: HsvColor): string {
  const hue = ((h % 360) + 360) % 360
  const channel = (offset: number) => {
    const place = (offset + hue / 60) % 6
    const share = v - v * s * Math.max(0, Math.min(place, 4 - place, 1))
    return Math.round(share * 255)
      .toString(16)
      .padStart(2, '0')
  }
  return `#${channel(5)}${channel(3)}${channel(1)}`.toUpperCase()
}

interface EyeDropper {
  open(): Promise<{ sRGBHex: string }>
}

/** The system's tool for picking a colour from the screen, if it has one. */
export function createEyeDropper(): EyeDropper | undefined {
  const { EyeDropper: Dropper } = window as { EyeDropper?: new () => EyeDropper }
  return Dropper && new Dropper()
}

export async function pickScreenColor(): Promise<string | undefined> {
  const picked = await createEyeDropper()
    ?.open()
    .catch(() => undefined) // the player pressed Escape
  return picked && normalizeHexColor(picked.sRGBHex)
}

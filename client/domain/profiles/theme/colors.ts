/** Arithmetic on colours in the form "#RRGGBB". */

/** Large text and controls can be told from their ground. */
const MIN_CONTRAST = 3
/** Words of any size can be read. */
export const WORDS_CONTRAST = 4.5
const LIGHT = 0.4

export const isHexColor = (value: unknown): value is string => typeof value === 'string' && /^#[\da-f]{6}$/i.test(value)

/** What can't be read is black. */
function channelsOf(color: string): readonly [number, number, number] {
  const digits = /^#?([\da-f]{6})$/i.exec(color)?.[1] ?? '000000'
  const value = Number.parseInt(digits, 16)
  return [value >> 16, (value >> 8) & 255, value & 255]
}

const hex = (channel: number) =>
  Math.min(255, Math.max(0, Math.round(channel)))
    .toString(16)
    .padStart(2, '0')

/** `share` of the first colour, the rest of the second. */
export function mixColors(one: string, other: string, share: number): string {
  const others = channelsOf(other)
  const channels = channelsOf(one).map((channel, index) => channel * share + (others[index] ?? 0) * (1 - share))
  return `#${channels.map(hex).join('')}`.toUpperCase()
}

export function relativeLuminance(color: string): number {
  const [red = 0, green = 0, blue = 0] = channelsOf(color).map((channel) => {
    const value = channel / 255
    return value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

export const isLightColor = (color: string) => relativeLuminance(color) > LIGHT

export function contrastRatio(one: string, other: string): number {
  const [dark = 0, light = 0] = [relativeLuminance(one), relativeLuminance(other)].toSorted((a, b) => a - b)
  return (light + 0.05) / (dark + 0.05)
}

/** The colour itself, or the nearest towards white or black that can be told from every one of its grounds. */
export function ensureContrast(color: string, on: string | readonly string[], least = MIN_CONTRAST): string {
  const grounds = typeof on === 'string' ? [on] : on
  const contrastOf = (candidate: string) => Math.min(...grounds.map((ground) => contrastRatio(candidate, ground)))
  if (contrastOf(color) >= least) return color
  const end = contrastOf('#FFFFFF') >= contrastOf('#000000') ? '#FFFFFF' : '#000000'
  const steps = Array.from({ length: 9 }, (_, index) => mixColors(end, color, (index + 1) / 10))
  return steps.find((step) => contrastOf(step) >= least) ?? end
}

/** For icons and words on a fill of this colour. */
export const glyphColorOn = (fill: string) => (isLightColor(fill) ? '#0b0b0f' : '#ffffff')

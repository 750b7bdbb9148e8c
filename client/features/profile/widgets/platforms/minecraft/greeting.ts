import type { CSSProperties } from 'vue'
import { isHexColor } from '../../../../../domain/profiles/theme/colors.ts'
import type { GreetingRun } from '../../../../../domain/profiles/integration-data.ts'

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789#$%&@?'
const SHADOW_SHARE = 4

const anyLetter = () => LETTERS.charAt(Math.floor(Math.random() * LETTERS.length))

/** Other letters every time, with the gaps where they were. */
export const scramble = (text: string) => text.replaceAll(/\S/gu, anyLetter)

/** The game casts the shadow of a text in a quarter of its colour. */
const shadowOf = (color: string) =>
  color.replaceAll(/[\da-f]{2}/gi, (channel) =>
    Math.floor(Number.parseInt(channel, 16) / SHADOW_SHARE)
      .toString(16)
      .padStart(2, '0'),
  )

export function styleOf({ color, bold, italic, underlined, strikethrough }: GreetingRun): CSSProperties {
  const lines = [underlined && 'underline', strikethrough && 'line-through'].filter(Boolean).join(' ')
  return {
    ...(isHexColor(color) && { color, textShadow: `1px 1px 0 ${shadowOf(color)}` }),
    ...(bold && { fontWeight: 700 }),
    ...(italic && { fontStyle: 'italic' }),
    ...(lines && { textDecoration: lines }),
  }
}

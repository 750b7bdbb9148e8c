import type { CSSProperties } from 'vue'
import { isHexColor } from '../../../../../domain/profiles/theme/colors.ts'
import type { GreetingRun } from '../../../../../domain/profiles/integration-data.ts'

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789#$%&@?'
const SHADOW_SHARE = 4

const anyLetter = () => LETTERS.charAt(Math.floor(Math.random() * LETTERS.length))

/** Replaces all letters by random ones, but keeps the spaces. */
export const scramble = (text: string) => text.replaceAll(/\S/gu, anyLetter)

/** In the game, the shadow of a text has a quarter of its brightness. */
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

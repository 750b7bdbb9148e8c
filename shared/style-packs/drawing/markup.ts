/** Builds markup of values that strangers wrote. */

import { escapeMarkup } from '../../escape-markup.ts'

type Attributes = Readonly<Record<string, string | number | undefined>>

/** `content` is markup already. */
export function tag(name: string, attributes: Attributes, content = ''): string {
  const written = Object.entries(attributes).flatMap(([key, value]) =>
    value === undefined ? [] : ` ${key}="${escapeMarkup(String(value))}"`,
  )
  return `<${name}${written.join('')}>${content}</${name}>`
}

/** The text of a style attribute. Values must have been checked: they are not escaped here. */
export const styleText = (style: Attributes) =>
  Object.entries(style)
    .flatMap(([name, value]) => (value === undefined ? [] : `${name}:${value}`))
    .join(';')

export const px = (value: number) => `${Number(value.toFixed(3))}px`

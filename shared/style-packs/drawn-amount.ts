import { type StylePack, textOf } from './pack.ts'

/** With more, the page that shows the template to others gets too slow. */
const MOST_DRAWN = 20_000
/** What an element without a text weighs, in letters. */
const ELEMENT_LETTERS = 20

/** Whether the rules of a template draw more, all together, than others can be shown. */
export function drawsTooMuch({ elements, triggers }: Pick<StylePack, 'elements' | 'triggers'>): boolean {
  const weights = new Map(
    elements.map((element) => [element.id, ELEMENT_LETTERS + (textOf(element)?.content.length ?? 0)]),
  )
  const drawn = triggers.flatMap(({ elementIds }) => elementIds.map((id) => weights.get(id) ?? 0))
  return drawn.reduce((sum, weight) => sum + weight, 0) > MOST_DRAWN
}

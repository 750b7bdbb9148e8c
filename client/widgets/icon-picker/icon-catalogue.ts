import { ICON_WORDS } from './icon-words.js'

/** The groups in the order of their tabs, each with the categories of the icon package that belong to it. */
const CATEGORIES = {
  brands: ['Brand'],
  gaming: ['Games', 'Badges'],
  sports: ['Sport'],
  media: ['Media', 'Photography'],
  shapes: ['Shapes', 'Design'],
  symbols: ['Math', 'Symbols', 'Zodiac', 'Gender', 'Letters', 'Numbers', 'Text', 'Laundry'],
  arrows: ['Arrows', 'Map'],
  faces: ['Mood', 'Animals', 'Gestures', 'Health'],
  chat: ['Communication'],
  tech: ['Computers', 'Devices', 'System'],
  vehicles: ['Vehicles'],
  money: ['E-commerce', 'Currencies'],
  nature: ['Weather', 'Nature'],
  food: ['Food'],
}
export type IconGroup = keyof typeof CATEGORIES
export const ICON_GROUPS = Object.keys(CATEGORIES) as IconGroup[]

/** The package's broadest categories contain icons that players look for in another group. */
const WIDE = /^(System|Design|Map|Devices|Document|Buildings|Development|Health|Sport) /
/** Moves such icons to the group that players expect, by words in their name or description. */
const OWN_WORDS: readonly (readonly [IconGroup, RegExp])[] = [
  ['gaming', /^(trophy|medal|shield|skull|target|bomb|boom|crown)\b|\b(award|weapon|achievement|gaming|gamepad)\b/],
  ['shapes', /^star\b/],
  ['vehicles', /^(rocket|anchor)\b/],
  ['chat', /^(users?|friends|phone)\b/],
  ['faces', /^(thumb|man|woman|eye)\b|\bgesture\b/],
  ['nature', /^(planet|tree|trees|volcano|campfire|globe|umbrella)\b/],
]

export interface CatalogueIcon {
  name: string
  group: IconGroup
  words: string
}

const groupByCategory = new Map(ICON_GROUPS.flatMap((group) => CATEGORIES[group].map((category) => [category, group])))

function groupOf(name: string, words: string): IconGroup {
  const own = WIDE.test(words) && OWN_WORDS.find(([, word]) => word.test(`${name} ${words}`))
  if (own) return own[0]
  const category = [...groupByCategory.keys()].find((each) => words.startsWith(`${each} `))
  return groupByCategory.get(category ?? '') ?? 'tech'
}

export const iconCatalogue: readonly CatalogueIcon[] = Object.entries(ICON_WORDS).map(([name, words]) => ({
  name: `tabler-${name}`,
  group: groupOf(name, words),
  words: words.toLowerCase(),
}))

/** Finds icons by parts of their names and words. All typed words must match. */
export function findIcons(icons: readonly CatalogueIcon[], query: string, group: IconGroup | 'all') {
  const terms = query.trim().toLowerCase().split(/\s+/)
  return icons.filter(
    (icon) =>
      (group === 'all' || icon.group === group) &&
      terms.every((term) => icon.name.includes(term) || icon.words.includes(term)),
  )
}

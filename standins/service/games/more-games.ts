/*
 * Generates 342 plain games, so that lists and searches have something to page through. A position
 * gives a pair of words and sometimes an addition to the name; the name then serves as the key for
 * choosing shop, studio, genre, price and score.
 */
import { chance, pick } from '../data/sample-random.ts'
import type { GameFacts } from './records.ts'

const firstWords = `
  Copper Paper Crimson Velvet Iron Glass Borrowed Sunken Static Northern Feral Cobalt Hidden Amber Stray Broken Silver
  Distant Painted
`
const secondWords = `
  Harbor Signal Orchard Machine Crown Garden Circuit Kingdom Frontier Parade Voyage Syndicate Saints Wolves Engine
  Protocol Summit Empire
`
/**
 * Without `trim`, the line breaks at both ends would yield empty words.
 */
const wordsOf = (list: string) => list.trim().split(/\s+/)
const [firsts, seconds] = [wordsOf(firstWords), wordsOf(secondWords)]

const genres = ['Action', 'Adventure', 'Puzzle', 'RPG', 'Racing', 'Simulation', 'Strategy', 'Survival']
const studios = ['Night Bus', 'Two Left Feet', 'Oak & Oxide', 'Sixth Floor', 'Mild Weather', 'Cardboard Moon']
/**
 * STEAM stands here three times so that it is chosen more often.
 */
const shops = ['STEAM', 'STEAM', 'STEAM', 'EPIC', 'NINTENDO', 'XBOX', 'PLAYSTATION']

/**
 * Index 3 gives 'Velvet Machine II' and index 5 'The Glass Garden'. Index 47 meets both
 * conditions, and the first one wins.
 */
function nameOf(index: number) {
  const name = `${firsts[index % firsts.length]} ${seconds[index % seconds.length]}`
  if (index % 11 === 3) return `${name} II`
  return index % 7 === 5 ? `The ${name}` : name
}

/** Games without pictures, for long lists. Each pair of words occurs once, because 19 and 18 have no common divisor. */
export const moreGames: readonly GameFacts[] = Array.from({ length: firsts.length * seconds.length }, (_, index) => {
  const name = nameOf(index)
  const [source, other] = [pick(shops, 'shop', name), pick(shops, 'other shop', name)]
  return {
    name,
    source,
    alsoOn: index % 40 === 0 && other !== source ? [other] : [],
    steamAppId: `${9_901_000 + index}`,
    developer: pick(studios, name),
    genres: [pick(genres, name)],
    priceInCents: Math.floor(chance('price', name) * 12) * 500 + 499,
    score: 55 + Math.floor(chance('score', name) * 40),
    releasedOn: `${2012 + (index % 14)}-0${1 + (index % 9)}-14`,
  }
})

/** Only these count as accents. The Japanese marks that turn カ into ガ don't, as those are different letters. */
const ACCENTS = /[\u0300-\u036f]/g

const plain = (text: string) => text.normalize('NFKD').replace(ACCENTS, '').toLowerCase()

/**
 * Whether the text contains every word of the search, in any order. Ignores accents, capitals and full-width letters.
 */
export function fitsSearch(search: string) {
  const words = plain(search).split(/\s+/).filter(Boolean)
  return (text: string) => {
    const within = plain(text)
    return words.every((word) => within.includes(word))
  }
}

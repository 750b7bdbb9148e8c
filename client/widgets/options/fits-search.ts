/** Japanese voice marks are no accents: without theirs, ガ would be カ. */
const ACCENTS = /[\u0300-\u036f]/g

const plain = (text: string) => text.normalize('NFKD').replace(ACCENTS, '').toLowerCase()

/** Whether every word of the search is in the text, in any order, and whatever its accents, capitals and widths. */
export function fitsSearch(search: string) {
  const words = plain(search).split(/\s+/).filter(Boolean)
  return (text: string) => {
    const within = plain(text)
    return words.every((word) => within.includes(word))
  }
}

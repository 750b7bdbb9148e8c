const plain = (text: string) =>
  text
    .normalize('NFD')
    .replace(/\p{Diacritic}/gu, '')
    .toLowerCase()

/** Whether every word of the search is in the text, in any order, and whatever its accents and capitals. */
export function fitsSearch(search: string) {
  const words = plain(search).split(/\s+/).filter(Boolean)
  return (text: string) => {
    const within = plain(text)
    return words.every((word) => within.includes(word))
  }
}

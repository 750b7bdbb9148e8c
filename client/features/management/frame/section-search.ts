/** Removes accents and capitals. */
const plain = (text: string) =>
  text
    .normalize('NFD')
    .replaceAll(/\p{Diacritic}/gu, '')
    .toLowerCase()
    .trim()

/** Whether each word of the query stands somewhere in the section's title or description. */
export function matchesQuery(
  query: string,
  { title, description = '' }: { title: string; description?: string | undefined },
) {
  const text = plain(`${title} ${description}`)
  return plain(query)
    .split(/\s+/)
    .every((word) => text.includes(word))
}

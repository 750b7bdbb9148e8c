/** Removes accents and capitals. */
const plain = (text: string) =>
  text
    .normalize('NFD')
    .replaceAll(/\p{Diacritic}/gu, '')
    .toLowerCase()
    .trim()

/** Whether the section's title and description contain each word of the query. */
export function matchesQuery(
  query: string,
  { title, description = '' }: { title: string; description?: string | undefined },
) {
  const text = plain(`${title} ${description}`)
  return plain(query)
    .split(/\s+/)
    .every((word) => text.includes(word))
}

const STORE_FILMS_HOST = '.steamstatic.com'

const hostOf = (address: string | null) => (address && URL.canParse(address) ? new URL(address).hostname : undefined)

/** Whether a trailer comes from a server that is fast enough for automatic play. */
export function isAutoplayFriendly(
  { url, source }: { url: string; source: string },
  coverLink: string | null,
): boolean {
  const host = hostOf(url)
  return source === 'YOUTUBE' || (host !== undefined && (host.endsWith(STORE_FILMS_HOST) || host === hostOf(coverLink)))
}

/** The player has asked the browser to save data. */
export const savesData = () => Object(Reflect.get(navigator, 'connection')).saveData === true

/** "OPEN_WORLD" and "openWorld" become "Open World". */
export const prettyTag = (tag: string) =>
  tag
    .replaceAll('_', ' ')
    .replaceAll(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
    .toLowerCase()
    .replaceAll(/(^| )(\S)/g, (_, gap: string, letter: string) => gap + letter.toUpperCase())

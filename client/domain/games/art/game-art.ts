export interface GameArt {
  readonly url: string
  readonly kind: 'icon' | 'cover'
}

/** Addresses by game key. */
export type ArtAddresses = Readonly<Record<string, string>>
export type ArtMap = ReadonlyMap<string, GameArt>

const entriesOf = (addresses: ArtAddresses, kind: GameArt['kind']) =>
  Object.entries(addresses).flatMap(([key, url]) => (url ? [[key, { url, kind }] as const] : []))

/** A game's icon says more in a small place than its cover. */
export const artMapOf = (icons: ArtAddresses, covers: ArtAddresses): ArtMap =>
  new Map([...entriesOf(covers, 'cover'), ...entriesOf(icons, 'icon')])

const without = (addresses: ArtAddresses, key: string): ArtAddresses =>
  Object.fromEntries(Object.entries(addresses).filter(([each]) => each !== key))

/** Forgets a picture that didn't load; the same records come back when it was none of them. */
export function dropFailedArt<Maps extends { icons: ArtAddresses; covers: ArtAddresses }>(
  maps: Maps,
  key: string,
  failedUrl: string,
): Maps {
  if (maps.icons[key] === failedUrl) return { ...maps, icons: without(maps.icons, key) }
  if (maps.covers[key] === failedUrl) return { ...maps, covers: without(maps.covers, key) }
  return maps
}

interface IconLookup {
  hasArt: boolean
  /** The catalogue gave an answer, with or without a record. */
  answered: boolean
  record?: { iconPending?: boolean } | null | undefined
}

export function iconLookupOutcome({ hasArt, answered, record }: IconLookup): 'done' | 'retry' {
  return hasArt || (answered && (!record || record.iconPending === false)) ? 'done' : 'retry'
}

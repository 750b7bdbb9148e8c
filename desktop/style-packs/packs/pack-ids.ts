import { NEW_PACK_ID } from '../../../shared/style-packs/pack.ts'
import { builtinPacks } from './builtin-packs.ts'

/** Ids of templates name their files. */

const ID_MAX = 64
/** Leaves room for a number. */
const SLUG_MAX = ID_MAX - '-99'.length
const COPY = '-copy'
const MOST_NUMBERED = 99

/** Copies of templates from the service begin so, and no others. */
export const COMMUNITY_PREFIX = 'community-'
export const isCommunityId = (id: string) => id.startsWith(COMMUNITY_PREFIX)

const trimEnd = (id: string) => id.replace(/-+$/, '')
const cut = (id: string, length: number) => trimEnd(id.slice(0, length))

/** Windows gives these names to devices, whatever their ending. */
const isDeviceName = (id: string) => /^(con|prn|aux|nul|com[0-9]|lpt[0-9])$/.test(id)

/** Ids that no template of the player's may have. */
export const isSystemId = (id: string) => builtinPacks.has(id) || id === NEW_PACK_ID || isDeviceName(id)

export function slugOf(name: string): string {
  const words = name
    .normalize('NFKD')
    .toLowerCase()
    .replaceAll(/[^a-z0-9]+/g, '-')
    .replace(/^-/, '')
  const slug = cut(words, SLUG_MAX)
  return (isCommunityId(slug) ? cut(`my-${slug}`, SLUG_MAX) : slug) || 'pack'
}

const firstFree = (base: string, isTaken: (id: string) => boolean) =>
  Array.from({ length: MOST_NUMBERED }, (_, index) => (index === 0 ? base : `${base}-${index + 1}`)).find(
    (id) => !isTaken(id),
  )

export const freeId = (base: string, isTaken: (id: string) => boolean) =>
  firstFree(base, isTaken) ?? copyIdOf(base, isTaken)

export function copyIdOf(base: string, isTaken: (id: string) => boolean): string {
  const copy = cut(base, ID_MAX - '-99'.length - COPY.length) + COPY
  const free = firstFree(copy, isTaken)
  const ending = `${COPY}-${Date.now()}`
  return free ?? cut(base, ID_MAX - ending.length) + ending
}

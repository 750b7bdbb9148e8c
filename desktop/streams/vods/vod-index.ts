import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { patched, type Patch } from '../../../shared/defined.ts'
import type { FoundRecording, VodRecord, VodSegment } from '../../../shared/records/vod.ts'
import { createJsonFile } from '../../files/json-file.ts'
import { parseVodIndex, type StoredVods } from './parse-vod-index.ts'

export type VodPatch = Patch<Omit<VodRecord, 'id' | 'sessionClientId'>>
/** A patch, or what makes it from the record as it stands when its turn comes; nothing leaves the record alone. */
export type VodChange = VodPatch | ((now: VodRecord) => VodPatch | undefined)

/** One recording a stream. */
export const vodIdOf = (sessionClientId: string) => `vod-${sessionClientId}`

/** Where the picture lies that stands for a recording. */
export const posterPathOf = (userData: string, id: string): string => join(userData, 'vod-posters', `${id}.jpg`)

/** The streaming program told of a file that was renamed, moved or deleted before anybody could read it. */
export const wasNeverRead = ({ path, durationSec }: VodSegment): boolean =>
  durationSec === undefined && !existsSync(path)

/** All files of some recordings, with those that they were converted from. */
export const filesOf = (vods: readonly VodRecord[]): ReadonlySet<string> =>
  new Set(
    vods.flatMap(({ segments }) =>
      segments.flatMap(({ path, originalPath }) => (originalPath === undefined ? [path] : [path, originalPath])),
    ),
  )

/** The recordings of the player's streams, as this machine remembers them. Changes answer what was kept. */
export interface VodIndex {
  /** In the order in which they were added. */
  list(): readonly VodRecord[]
  get(id: string): VodRecord | undefined
  /** Adds a record, or changes the one that has its id. Nothing when the file could not be written. */
  upsert(id: string, make: (now: VodRecord | undefined) => VodRecord): Promise<VodRecord | undefined>
  /** Nothing when there is no such record, the change leaves it alone or the file could not be written. */
  update(id: string, change: VodChange): Promise<VodRecord | undefined>
  remove(id: string): Promise<boolean>

  /** Epoch milliseconds up to which the streaming program's folder has been looked through. */
  lastScanMs(): number | null
  dismissedRecordings(): readonly string[]
  offeredRecordings(): readonly FoundRecording[]
  /** Changes what is remembered of files that belong to no stream. */
  noteFound(change: (now: FoundFiles) => Partial<FoundFiles>): Promise<boolean>
}

export type FoundFiles = Pick<StoredVods, 'lastScanMs' | 'dismissedRecordings' | 'offeredRecordings'>

const empty = (): StoredVods => ({
  version: 1,
  lastScanMs: null,
  dismissedRecordings: [],
  offeredRecordings: [],
  vods: {},
})

/** The folder may have moved since the posters were made. */
const withPostersIn = (userData: string, { vods, ...rest }: StoredVods): StoredVods => {
  const placed = Object.entries(vods).map(([id, vod]) => [
    id,
    vod.posterPath === undefined ? vod : { ...vod, posterPath: posterPathOf(userData, id) },
  ])
  return { ...rest, vods: Object.fromEntries(placed) as StoredVods['vods'] }
}

const recordIn = ({ vods }: StoredVods, id: string) => (Object.hasOwn(vods, id) ? vods[id] : undefined)

export function createVodIndex({ userData }: { userData: string }): VodIndex {
  const file = createJsonFile<StoredVods>({
    path: join(userData, 'kestova-vod-index.json'),
    parse: (stored) => withPostersIn(userData, parseVodIndex(stored)),
    empty,
    warn: (message, error, during) => console.warn(`[vod] failed to ${during} the VOD index:`, message, error),
  })

  async function change(id: string, make: (now: VodRecord | undefined) => VodRecord | undefined) {
    let made: VodRecord | undefined
    const kept = await file.update((now) => {
      made = make(recordIn(now, id))
      return made ? { ...now, vods: { ...now.vods, [id]: made } } : now
    })
    return kept ? made : undefined
  }

  return {
    list: () => Object.values(file.current.vods),
    get: (id) => recordIn(file.current, id),
    upsert: change,
    update: (id, wanted) =>
      change(id, (now) => {
        const patch = now && (typeof wanted === 'function' ? wanted(now) : wanted)
        return patch && patched<VodRecord>(now, patch)
      }),
    remove: (id) => file.update(({ vods: { [id]: _, ...vods }, ...rest }) => ({ ...rest, vods })),

    lastScanMs: () => file.current.lastScanMs,
    dismissedRecordings: () => file.current.dismissedRecordings,
    offeredRecordings: () => file.current.offeredRecordings,
    noteFound: (wanted) => file.update((now) => ({ ...now, ...wanted(now) })),
  }
}

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { patched, type Patch } from '../../../shared/defined.ts'
import type { FoundRecording, VodRecord, VodSegment } from '../../../shared/records/vod.ts'
import { createJsonFile } from '../../files/json-file.ts'
import { createMomentFiles } from './moment-files.ts'
import { parseVodIndex, type StoredVods } from './parse-vod-index.ts'

export type VodPatch = Patch<Omit<VodRecord, 'id' | 'sessionClientId'>>
/** A patch, or a function that makes one from the present record; it returns undefined to change nothing. */
export type VodChange = VodPatch | ((now: VodRecord) => VodPatch | undefined)

/** Long jobs on a recording. One is running while the record has a progress for it. */
export type VodJob = 'socialScan' | 'twitchImport'

/** One recording a stream. */
export const vodIdOf = (sessionClientId: string) => `vod-${sessionClientId}`

/** Where the picture lies that stands for a recording. */
export const posterPathOf = (userData: string, id: string): string => join(userData, 'vod-posters', `${id}.jpg`)

/** Whether the streaming program reported a file that was renamed, moved or deleted before it could be read. */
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
  /** Shows how far a job has got, 0 to 1, without keeping it. Nothing when the job is not under way. */
  showProgress(id: string, job: VodJob, progress: number): VodRecord | undefined

  /** Epoch milliseconds up to which the streaming program's folder has been looked through. */
  lastScanMs(): number | null
  dismissedRecordings(): readonly string[]
  offeredRecordings(): readonly FoundRecording[]
  /** Changes what is remembered of files that belong to no stream. */
  noteFound(change: (now: FoundFiles) => Partial<FoundFiles>): Promise<boolean>
}

type FoundFiles = Pick<StoredVods, 'lastScanMs' | 'dismissedRecordings' | 'offeredRecordings'>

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
  const momentFiles = createMomentFiles(userData)
  const withoutKept = (vod: VodRecord) => (momentFiles.holds(vod) ? { ...vod, moments: undefined } : vod)
  const file = createJsonFile<StoredVods>({
    path: join(userData, 'kestova-vod-index.json'),
    parse: (stored) => withPostersIn(userData, parseVodIndex(stored, momentFiles.read)),
    format: ({ vods, ...rest }) => ({
      ...rest,
      vods: Object.fromEntries(Object.entries(vods).map(([id, vod]) => [id, withoutKept(vod)])),
    }),
    empty,
    warn: (message, error, during) => console.warn(`[vod] failed to ${during} the VOD index:`, message, error),
  })
  /** The jobs as they were begun, with how far each has got since. */
  const progressOf = new WeakMap<object, number>()

  function withProgress(vod: VodRecord): VodRecord {
    for (const job of ['socialScan', 'twitchImport'] as const) {
      const begun = vod[job]
      const progress = begun && progressOf.get(begun)
      if (progress !== undefined) return { ...vod, [job]: { ...begun, progress } }
    }
    return vod
  }

  async function change(id: string, make: (now: VodRecord | undefined) => VodRecord | undefined) {
    let made: VodRecord | undefined
    const isKept = await file.update((now) => {
      made = make(recordIn(now, id))
      return made ? { ...now, vods: { ...now.vods, [id]: made } } : now
    })
    if (!isKept || !made) return undefined
    await momentFiles.keep(Object.values(file.current.vods))
    return withProgress(made)
  }
  const find = (id: string) => recordIn(file.current, id)

  return {
    list: () => Object.values(file.current.vods).map(withProgress),
    get(id) {
      const vod = find(id)
      return vod && withProgress(vod)
    },
    upsert: change,
    update: (id, wanted) =>
      change(id, (now) => {
        const patch = now && (typeof wanted === 'function' ? wanted(now) : wanted)
        return patch && patched<VodRecord>(now, patch)
      }),
    async remove(id) {
      const isRemoved = await file.update(({ vods: { [id]: _, ...vods }, ...rest }) => ({ ...rest, vods }))
      if (isRemoved) await momentFiles.remove(id)
      return isRemoved
    },
    showProgress(id, job, progress) {
      const vod = find(id)
      const begun = vod?.[job]
      if (!vod || begun?.progress === undefined) return undefined
      progressOf.set(begun, progress)
      return withProgress(vod)
    },

    lastScanMs: () => file.current.lastScanMs,
    dismissedRecordings: () => file.current.dismissedRecordings,
    offeredRecordings: () => file.current.offeredRecordings,
    noteFound: (wanted) => file.update((now) => ({ ...now, ...wanted(now) })),
  }
}

import { patched, type Patch } from '../../../shared/defined.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'

/** The clips of the last scan, in the order of their sources. */
export interface ClipCache {
  readonly all: readonly LibraryClip[]
  replace(clips: readonly LibraryClip[]): void
  /**
   * To be called when a scan begins. Returns a function that adds to the scan's result what has changed during the
   * scan.
   */
  beginScan(): (found: readonly LibraryClip[]) => readonly LibraryClip[]
  /** Changes fields of a clip's record; returns the new record. */
  update(id: string, patch: Patch<LibraryClip>): LibraryClip | undefined
  remove(id: string): void
  find(id: string): LibraryClip | undefined
  findByPath(path: string): LibraryClip | undefined
}

export function createClipCache(): ClipCache {
  /** Made anew only when asked for: many changes in a row take no longer in a large library. */
  let all: readonly LibraryClip[] | undefined
  const byId = new Map<string, LibraryClip>()
  const idsByPath = new Map<string, string>()
  /** Only while a scan runs; undefined for clips that were removed. */
  let changes: Map<string, Patch<LibraryClip> | undefined> | undefined

  return {
    get all() {
      return (all ??= [...byId.values()])
    },
    replace(clips) {
      all = undefined
      byId.clear()
      idsByPath.clear()
      for (const clip of clips) {
        const { id, filePath } = clip
        if (!byId.has(id)) byId.set(id, clip)
        if (!idsByPath.has(filePath)) idsByPath.set(filePath, id)
      }
    },
    beginScan() {
      const since: typeof changes = new Map()
      changes = since
      return (found) => {
        changes = undefined
        return found.flatMap((clip) => {
          if (!since.has(clip.id)) return clip
          const patch = since.get(clip.id)
          return patch ? patched(clip, patch) : []
        })
      }
    },
    update(id, patch) {
      const clip = byId.get(id)
      if (!clip) return undefined
      const next = patched(clip, patch)
      all = undefined
      byId.set(id, next)
      changes?.set(id, { ...changes.get(id), ...patch })
      return next
    },
    remove(id) {
      all = undefined
      byId.delete(id)
      changes?.set(id, undefined)
    },
    find: (id) => byId.get(id),
    findByPath: (path) => byId.get(idsByPath.get(path) ?? ''),
  }
}

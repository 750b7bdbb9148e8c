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

type Edit = (clips: readonly LibraryClip[]) => readonly LibraryClip[]

export function createClipCache(): ClipCache {
  let all: readonly LibraryClip[] = []
  let byId = new Map<string, LibraryClip>()
  let byPath = new Map<string, LibraryClip>()
  /** Only while a scan runs. */
  let changes: Edit[] | undefined

  function replace(clips: readonly LibraryClip[]) {
    all = clips
    // Built from the end, so that the first of equal ones counts.
    byId = new Map(clips.toReversed().map((clip) => [clip.id, clip]))
    byPath = new Map(clips.toReversed().map((clip) => [clip.filePath, clip]))
  }

  function change(edit: Edit) {
    changes?.push(edit)
    replace(edit(all))
  }

  return {
    get all() {
      return all
    },
    replace,
    beginScan() {
      const since: Edit[] = []
      changes = since
      return (found) => {
        changes = undefined
        return since.reduce((clips, edit) => edit(clips), found)
      }
    },
    update(id, patch) {
      if (!byId.has(id)) return undefined
      change((clips) => clips.map((clip) => (clip.id === id ? patched(clip, patch) : clip)))
      return byId.get(id)
    },
    remove: (id) => change((clips) => clips.filter((clip) => clip.id !== id)),
    find: (id) => byId.get(id),
    findByPath: (path) => byPath.get(path),
  }
}

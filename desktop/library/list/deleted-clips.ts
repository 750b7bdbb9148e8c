import type { LibraryCore } from '../library-core.ts'

/**
 * Clips that the player has deleted since the last scan. The next one takes them out of the index and the links to the
 * cloud, all at once: each write rewrites the whole file, which takes long in a large library. After a crash, they count
 * as deleted in the file manager.
 */
export interface DeletedClips {
  add(clipPath: string): void
  /** To be called before every scan, and at the end. */
  forget(): Promise<void>
}

export function createDeletedClips({ index, ledger }: Pick<LibraryCore, 'index' | 'ledger'>): DeletedClips {
  const waiting = new Set<string>()

  return {
    add: (clipPath) => void waiting.add(clipPath),
    async forget() {
      const paths = [...waiting]
      waiting.clear()
      if (paths.length > 0) await Promise.all([index.remove(...paths), ledger.unlink(...paths)])
    },
  }
}

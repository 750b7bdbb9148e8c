import { createHash } from 'node:crypto'
import type { LibraryClip } from '../../../shared/records/library.ts'

/** Somewhere clips come from. Sources only read: they never write into a folder. */
export interface ClipSource {
  readonly id: string
  readonly displayName: string
  /** Reads only what Kestova itself has written; the others need the player's consent. */
  readonly firstParty: boolean
  /** The folders that are there, as absolute paths. */
  folders(): Promise<readonly string[]>
  scan(): Promise<readonly LibraryClip[]>
  watchPaths(): Promise<readonly string[]>
}

export const pathId = (prefix: string, path: string) =>
  prefix + createHash('sha1').update(path).digest('hex').slice(0, 16)

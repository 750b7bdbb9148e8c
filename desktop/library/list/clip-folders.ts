import type { LibrarySummary } from '../../../shared/records/library.ts'
import type { LibrarySettings } from '../library-core.ts'

/** The folders of other programs that the player has added. The kind is "discord"; all else means other clip folders. */
export interface ClipFolders {
  getClipFolders(kind?: string): readonly string[]
  removeClipFolder(folder: string, kind?: string): Promise<LibrarySummary>
  /** Asks the player for folders. Adding one counts as consent to read them. */
  locateClipsFolder(kind?: string): Promise<LibrarySummary>
}

const keyOf = (kind?: string) => (kind === 'discord' ? 'discordClipFolders' : 'clipSourceFolders')

export function createClipFolders({
  settings,
  chooseFolders,
  scan,
}: {
  settings: LibrarySettings
  chooseFolders: () => Promise<readonly string[]>
  scan: () => Promise<LibrarySummary>
}): ClipFolders {
  return {
    getClipFolders: (kind) => settings.read()[keyOf(kind)] ?? [],
    async removeClipFolder(folder, kind) {
      const key = keyOf(kind)
      await settings.update((now) => ({ [key]: now[key]?.filter((each) => each !== folder) }))
      return scan()
    },
    async locateClipsFolder(kind) {
      const key = keyOf(kind)
      const chosen = await chooseFolders()
      if (chosen.length > 0)
        await settings.update((now) => ({
          [key]: [...new Set([...(now[key] ?? []), ...chosen])],
          clipsConsent: 'enabled',
        }))
      return scan()
    },
  }
}

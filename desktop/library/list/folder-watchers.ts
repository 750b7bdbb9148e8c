import { watch, type FSWatcher } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { isPrivatePath } from '../../files/media-folders.ts'
import { isWorkFile } from '../../files/video-names.ts'
import { watchesTrees } from './tree-watching-by-system.ts'

const QUIET_MS = 800
const MAX_DEPTH = 4

/** Hears of files that appear, change or go away in the folders of the library. */
export interface FolderWatchers {
  /** Watches these folders instead of the former ones; those that are not there are left out. */
  watch(folders: () => Promise<readonly string[]>): Promise<void>
  /** For good: a listing that has begun before may still want to watch. */
  stop(): void
}

/** Where the system watches one folder at a time: the folder and those below it. */
async function foldersBelow(folder: string, depth = MAX_DEPTH): Promise<string[]> {
  if (watchesTrees || depth === 1) return [folder]
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const inner = entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'))
  return [folder, ...(await Promise.all(inner.map(({ name }) => foldersBelow(join(folder, name), depth - 1)))).flat()]
}

const isOurOwnWork = (name: string) => isWorkFile(name) || isPrivatePath(name)

function close(watchers: readonly FSWatcher[]) {
  for (const watcher of watchers) watcher.close()
}

/** `onChange` is called once a folder has been quiet for a moment. */
export function createFolderWatchers({ onChange }: { onChange: () => void }): FolderWatchers {
  let watchers: FSWatcher[] = []
  /**
   * The watchers before those. They are closed one round later, as the system may still have changes to report to them.
   */
  let former: FSWatcher[] = []
  let quiet: NodeJS.Timeout | undefined
  let generation = 0
  let isStopped = false

  function onEvent(name: string | null) {
    if (name !== null && isOurOwnWork(name)) return
    clearTimeout(quiet)
    quiet = setTimeout(onChange, QUIET_MS)
  }

  function open(folder: string) {
    try {
      const watcher = watch(folder, { recursive: watchesTrees }, (_, name) => onEvent(name))
      watcher.on('error', () => watcher.close()) // the folder went away
      watchers.push(watcher)
    } catch {
      // Not there, or the system has no watchers left: the next scan finds what is new.
    }
  }

  return {
    async watch(folders) {
      generation += 1
      const mine = generation
      const found = (await Promise.all((await folders()).map((folder) => foldersBelow(folder)))).flat()
      if (isStopped || mine !== generation) return
      close(former)
      former = watchers
      watchers = []
      for (const folder of new Set(found)) open(folder)
    },
    stop() {
      isStopped = true
      close([...former, ...watchers])
      former = []
      watchers = []
      clearTimeout(quiet)
    },
  }
}

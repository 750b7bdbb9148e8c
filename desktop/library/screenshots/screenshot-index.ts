/*
 * Keeps a JSON index of the screenshots and brings it in line with the folder whenever that is
 * listed. The records in file.current are the shared state; methods look a record up by id, do
 * their work on the picture and then change the records through update. Listing first follows
 * pictures that have moved, then takes in unknown ones, and leaves out records whose file is
 * missing without deleting them. Most failures are logged and answered with undefined or false, so
 * callers have to check the answer before they announce a change.
 */
import { existsSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { z } from 'zod'
import { defined, patched, type Patch } from '../../../shared/defined.ts'
import { clampTitle } from '../../../shared/moments.ts'
import type { ScreenshotRecord } from '../../../shared/records/library.ts'
import { freePath, screenshotFileName } from '../../files/capture-names.ts'
import { makeFolder } from '../../files/folders.ts'
import { createJsonFile } from '../../files/json-file.ts'
import { replaceFile } from '../../files/replace-file.ts'
import { newestFirst } from '../library-core.ts'
import { describePicture, findNew, pngSize } from './screenshot-files.ts'
import {
  isPlaceholder,
  isUntouched,
  parseScreenshot,
  recordOf,
  screenshotId,
  type StoredScreenshot,
} from './screenshot-record.ts'

interface NewScreenshot {
  pngBase64: string
  game: string
  folder: string
  capturedAt: Date
  processName?: string
  windowTitle?: string
  program?: string
  gamePicked?: boolean
}

/** What is known of the pictures in the screenshots folder. */
export interface ScreenshotIndex {
  save(screenshot: NewScreenshot): Promise<ScreenshotRecord | undefined>
  /** Newest first. Pictures that appeared in the folder are taken in; those that moved there keep their records. */
  list(folder: string): Promise<ScreenshotRecord[]>
  /** How many the player took with Kestova. */
  count(): number
  /**
   * Answers from the records alone, so also for a picture whose file is missing at the moment.
   */
  find(id: string): ScreenshotRecord | undefined
  delete(id: string): Promise<boolean>
  setTitle(id: string, title: string): Promise<ScreenshotRecord | undefined>
  /** Names the game unless the player has done so. */
  suggestGame(id: string, game: string): Promise<ScreenshotRecord | undefined>
  /** Answers the game's executable too, for which the choice may be remembered. */
  pickGame(id: string, game: string): Promise<{ screenshot: ScreenshotRecord; program?: string } | undefined>
  replaceImage(id: string, pngBase64: string): Promise<ScreenshotRecord | undefined>
}

/**
 * The entries stay unknown here, so that one damaged record is dropped by parseScreenshot instead
 * of making the whole index invalid.
 */
const storedIndex = z.object({ screenshots: z.array(z.unknown()) })

interface StoredIndex {
  version: 1
  screenshots: StoredScreenshot[]
}

export interface ScreenshotIndexOptions {
  userData: string
  /** Nothing while nobody is signed in. */
  accountKey: () => string | undefined
  /** Called with the new path for each old one, before the records change. */
  onMoved?: (paths: ReadonlyMap<string, string>) => Promise<void>
}

const isSamePicture = (a: StoredScreenshot, b: StoredScreenshot) =>
  a.fileSize === b.fileSize && a.width === b.width && a.height === b.height

export function createScreenshotIndex({ userData, accountKey, onMoved }: ScreenshotIndexOptions): ScreenshotIndex {
  const file = createJsonFile<StoredIndex>({
    path: join(userData, 'kestova-media-index.json'),
    parse: (stored) => ({
      version: 1,
      screenshots: storedIndex
        .parse(stored)
        .screenshots.map(parseScreenshot)
        .filter((each) => each !== undefined),
    }),
    empty: () => ({ version: 1, screenshots: [] }),
    warn: (message, error, during) => console.warn(`[media] failed to ${during} screenshot index:`, message, error),
  })

  const update = (next: (now: StoredScreenshot[]) => StoredScreenshot[]) =>
    file.update(({ screenshots }) => ({ version: 1, screenshots: next(screenshots) }))
  // Ids are not stored but worked out from the path each time, so an id stands for a place and not
  // for a record.
  const findStored = (id: string) => file.current.screenshots.find(({ filePath }) => screenshotId(filePath) === id)

  async function change(id: string, patch: Patch<StoredScreenshot>) {
    const stored = findStored(id)
    if (!stored) return undefined
    // Matched by path inside the update, because the records may have been replaced by new objects
    // since the lookup.
    const ok = await update((all) =>
      all.map((each) => (each.filePath === stored.filePath ? patched(each, patch) : each)),
    )
    // Read again to answer with the patched record; there is none if it was deleted in the
    // meantime.
    const next = findStored(id)
    return ok && next ? recordOf(next, accountKey()) : undefined
  }

  async function save(screenshot: NewScreenshot) {
    const { folder, game, capturedAt, gamePicked, processName, windowTitle, program } = screenshot
    try {
      await makeFolder(folder)
      const filePath = freePath(folder, screenshotFileName(game, capturedAt))
      // With wx the write fails if the name has been taken since freePath looked, so an existing
      // picture is not overwritten.
      await writeFile(filePath, Buffer.from(screenshot.pngBase64, 'base64'), { flag: 'wx' })
      const stored: StoredScreenshot = defined({
        filePath,
        owner: accountKey(),
        game,
        capturedAt: capturedAt.toISOString(),
        ...(await describePicture(filePath)),
        processName: processName || undefined,
        windowTitle: windowTitle || undefined,
        program: program || undefined,
        gamePicked: gamePicked === true ? (true as const) : undefined,
      })
      // If the folder was listed before this, the new picture has already got a record as a found one. That is
      // replaced.
      const others = (all: StoredScreenshot[]) => all.filter((each) => each.filePath !== filePath)
      return (await update((all) => [...others(all), stored])) ? recordOf(stored, accountKey()) : undefined
    } catch (error) {
      console.warn('[media] failed to save screenshot', error)
      return undefined
    }
  }

  /** The folder may have moved, or the player may have chosen another one. Pictures are then found by their names. */
  async function followMoved(folder: string) {
    const { screenshots } = file.current
    // A record with a title or a picked game keeps its place. An untouched one may give way to the
    // record that moves there.
    const known = new Set(screenshots.filter((each) => !isUntouched(each)).map(({ filePath }) => filePath))
    // Maps each new path to the former one. If two missing pictures share a file name, the later
    // record claims the file and the other stays as it is.
    const formerPlaces = new Map(
      screenshots
        .filter(({ filePath }) => !existsSync(filePath))
        .map(({ filePath }) => [join(folder, basename(filePath)), filePath] as const)
        .filter(([path]) => !known.has(path) && existsSync(path)),
    )
    if (formerPlaces.size === 0) return
    const moved = new Map([...formerPlaces].map(([path, former]) => [former, path]))
    // If this rejects, the records still hold the old paths, and the next listing tries the move
    // again.
    await onMoved?.(moved)
    await update((all) => {
      // Say old/a.png has moved to new/a.png, which already has a record as a found picture: that
      // record is dropped and the old one takes its path. The places come from the current
      // records, not from the moved map, so if an overlapping call has finished the move, the
      // record isn't dropped from its own new place.
      const places = new Set(all.map(({ filePath }) => moved.get(filePath)))
      return all
        .filter(({ filePath }) => !places.has(filePath))
        .map((each) => ({ ...each, filePath: moved.get(each.filePath) ?? each.filePath }))
    })
  }

  return {
    save,
    async list(folder) {
      // Has to come before findNew, which would otherwise take moved pictures for new ones and
      // give them blank records.
      await followMoved(folder)
      const found = await findNew(folder, file.current.screenshots)
      if (found.length > 0)
        await update((all) => {
          // Checked again, because a save or another listing may have added the same path since
          // findNew looked.
          const known = new Set(all.map(({ filePath }) => filePath))
          const owned = all.filter(({ owner }) => owner)
          return [
            ...all,
            ...found
              .filter(({ filePath }) => !known.has(filePath))
              // A picture that was renamed or copied in the file manager stays its player's.
              .map((each) => defined({ ...each, owner: owned.find((other) => isSamePicture(other, each))?.owner })),
          ]
        })
      const account = accountKey()
      // A missing picture may be on a drive that is not there, so its record stays.
      return file.current.screenshots
        .filter(({ filePath }) => existsSync(filePath))
        .map((stored) => recordOf(stored, account))
        .toSorted(newestFirst)
    },
    // Records of missing files and of other accounts count too.
    count: () => file.current.screenshots.filter((stored) => !isPlaceholder(stored)).length,
    find(id) {
      const stored = findStored(id)
      return stored && recordOf(stored, accountKey())
    },
    async delete(id) {
      const stored = findStored(id)
      if (!stored) return false
      try {
        // With force a file that is already gone is no error. The file goes before its record,
        // since a picture left without one would be taken in again at the next listing.
        await rm(stored.filePath, { force: true })
      } catch (error) {
        console.warn('[media] failed to delete screenshot file', error)
        return false
      }
      return update((all) => all.filter(({ filePath }) => filePath !== stored.filePath))
    },
    // A title of nothing but spaces becomes undefined, not an empty string.
    setTitle: (id, title) => change(id, { title: clampTitle(title.trim()) || undefined }),
    async suggestGame(id, game) {
      const stored = findStored(id)
      return stored && !stored.gamePicked && game.trim() ? change(id, { game: game.trim() }) : undefined
    },
    async pickGame(id, game) {
      const stored = findStored(id)
      if (!stored) return undefined
      // A record can be a placeholder merely because its game is 'Unknown' and its process and
      // window are empty. With a picked name it would start to count as taken, so the mark is set
      // now.
      const backfilled = isPlaceholder(stored) ? true : undefined
      const screenshot = await change(id, { game, gamePicked: true, backfilled })
      return screenshot && defined({ screenshot, program: stored.program })
    },
    async replaceImage(id, pngBase64) {
      const stored = findStored(id)
      if (!stored) return undefined
      const bytes = Buffer.from(pngBase64, 'base64')
      try {
        // Checked before the file is touched, so bad data leaves the old picture in place.
        if (!pngSize(bytes)) throw new Error('the new picture is no PNG')
        await replaceFile(stored.filePath, bytes)
      } catch (error) {
        console.warn('[media] failed to replace screenshot image', error)
        return undefined
      }
      // The higher rev gives the picture a new media address; a record without one goes to 1.
      return change(id, { ...(await describePicture(stored.filePath)), rev: (stored.rev ?? 0) + 1 })
    },
  }
}

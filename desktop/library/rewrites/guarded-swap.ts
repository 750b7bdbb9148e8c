import { existsSync } from 'node:fs'
import { access, mkdir, readdir, readFile, rename, rm } from 'node:fs/promises'
import { basename, dirname, join, relative, resolve } from 'node:path'
import { createHash } from 'node:crypto'
import { z } from 'zod'
import { pathInside } from '../../files/folders.ts'
import { isDiskFull } from '../../files/free-bytes.ts'
import { moveFile } from '../../files/move-file.ts'
import { flushFile, replaceFile } from '../../files/replace-file.ts'
import { asideOf } from '../../files/video-names.ts'
import { createJournalReserve } from './journal-reserve.ts'

/*
 * The one way to put a new file in a clip's place. What is to happen is first written down in a journal; from that instant on the edit counts, and before it the clip is untouched. Then, in this order:
 *
 *   1. clip → aside        (only the old file exists: "aside" holds it)
 *   2. next → clip         (the new file is in place)
 *   3. aside → original, or aside is deleted
 *   4. the facts about the clip are stored
 *   5. the journal is deleted
 *
 * Which names exist tells how far a crash let it come, and every step may be done twice, so `recover` simply runs
 * the journal again. When a file cannot be moved, the moves before it are taken back and the clip is as it was.
 */

const JOURNAL_NAME = /^edit-[0-9a-f]{16}\.json$/
export const isJournal = (name: string) => JOURNAL_NAME.test(name)
/** A journal that was still being written, so that the edit hadn't begun. */
export const isUnfinishedJournal = (name: string) => name.endsWith('.tmp') && isJournal(name.slice(0, -'.tmp'.length))

interface Swap<Facts> {
  clip: string
  /** The finished new file, on the same drive: a move to another one can be cut off half-way. */
  next: string
  /** Where to move the old file, replacing one that is there. Without it, the old file is deleted. */
  original?: string
  /** What is stored about the clip once its file is in place. */
  facts: Facts
}

/**
 * `undone`: the new file could not take the clip's place, and the clip is as it was; `no-room`: the same, because the
 * disk is full. `waiting`: the disk let the edit be neither finished nor undone; the journal and the new file must stay
 * until `recover` gets through.
 */
type SwapOutcome = 'done' | 'undone' | 'no-room' | 'waiting'

const undoneBy = (error: unknown): SwapOutcome => (isDiskFull(error) ? 'no-room' : 'undone')

export interface GuardedSwap<Facts> {
  swap(swap: Swap<Facts>): Promise<SwapOutcome>
  /** Whether an edit of the clip has begun that is neither finished nor undone. */
  isOpen(clip: string): boolean
  /**
   * Finishes what was left half done, by the last run or by a locked file. Must have ended before any folder is listed.
   * While something still waits the answer is false, and nothing may be swept.
   */
  recover(): Promise<boolean>
}

const journal = z.object({
  clip: z.string(),
  next: z.string(),
  original: z.string().optional(),
  facts: z.unknown(),
})

/** Stands in a journal for the folder that it lies in. */
const HERE = '.staging'

const reserveOf = (journalPath: string) => createJournalReserve(dirname(journalPath))

async function writeJournal(path: string, text: string) {
  try {
    await replaceFile(path, text)
  } catch (error) {
    if (!isDiskFull(error) || !(await reserveOf(path).release())) throw error
    await replaceFile(path, text)
  }
}

export function createGuardedSwap<Facts>({
  clipsFolder,
  journalFolders,
  newJournals,
  parseFacts,
  storeFacts,
  onRecovered,
}: {
  clipsFolder: string
  journalFolders: readonly string[]
  /** The one of them that lies on the drive of the clips now. It gets new journals. */
  newJournals: () => string
  parseFacts: (stored: unknown, clip: string) => Facts
  /** May be called twice with the same facts. False when they could not be stored. */
  storeFacts: (clip: string, facts: Facts) => Promise<boolean>
  /** Hears of edits that only a later start has finished. */
  onRecovered: (clip: string) => Promise<void>
}): GuardedSwap<Facts> {
  /** The names of journals that somebody works on. */
  const taken = new Set<string>()

  /** Runs work on a journal; undefined while other work on it is running. */
  async function take<T>(name: string, work: () => Promise<T>): Promise<T | undefined> {
    if (taken.has(name)) return undefined
    taken.add(name)
    try {
      return await work()
    } finally {
      taken.delete(name)
    }
  }

  // Paths are kept relative: the drive may have another letter at the next start.
  function toStored(path: string, journalPath: string) {
    const besideJournal = pathInside(dirname(journalPath), path)
    return besideJournal === undefined ? relative(clipsFolder, path) : join(HERE, besideJournal)
  }

  function fromStored(stored: string, journalPath: string) {
    const besideJournal = pathInside(HERE, stored)
    if (besideJournal !== undefined) return join(dirname(journalPath), besideJournal)
    const path = resolve(clipsFolder, stored)
    if (pathInside(clipsFolder, path) === undefined) throw new Error(`${stored} is no clip's file`)
    return path
  }

  const nameOf = (clip: string) =>
    `edit-${createHash('sha1').update(relative(clipsFolder, clip)).digest('hex').slice(0, 16)}.json`
  const findJournal = (clip: string) =>
    journalFolders.map((folder) => join(folder, nameOf(clip))).find((path) => existsSync(path))

  async function moveFiles({ clip, next, original }: Swap<Facts>) {
    const aside = asideOf(clip)
    if (existsSync(next)) {
      if (existsSync(clip)) await moveFile(clip, aside)
      await moveFile(next, clip)
    }
    if (!existsSync(aside)) return
    if (original) await moveFile(aside, original)
    else await rm(aside, { force: true })
  }

  /** Throws when the disk does not let it. */
  async function takeBack({ clip, next }: Swap<Facts>) {
    const aside = asideOf(clip)
    if (!existsSync(aside)) return
    if (existsSync(clip)) await moveFile(clip, next)
    await moveFile(aside, clip)
  }

  /** Throws while the edit can be neither finished nor undone. */
  async function run(swap: Swap<Facts>, journalPath: string): Promise<SwapOutcome> {
    const { clip } = swap
    try {
      await moveFiles(swap)
    } catch (error) {
      console.warn('[media] a new file could not take its clip’s place', error)
      await takeBack(swap)
      await rm(journalPath, { force: true })
      return undoneBy(error)
    }
    const store = () => storeFacts(clip, swap.facts)
    if (!(await store()) && !((await reserveOf(journalPath).release()) && (await store())))
      throw new Error(`the facts about ${clip} could not be stored`)
    await rm(journalPath, { force: true })
    return 'done'
  }

  /** A journal without usable content is set aside, as it would hold up every later start. */
  async function readJournal(path: string): Promise<Swap<Facts> | undefined> {
    const text = await readFile(path, 'utf8')
    try {
      const { clip, next, original, facts } = journal.parse(JSON.parse(text))
      return {
        clip: fromStored(clip, path),
        next: fromStored(next, path),
        ...(original && { original: fromStored(original, path) }),
        facts: parseFacts(facts, fromStored(clip, path)),
      }
    } catch (error) {
      console.error(`[media] ${path} is damaged; what it says cannot be done`, error)
      await rename(path, `${path}.damaged`)
      return undefined
    }
  }

  async function recoverOne(path: string) {
    const swap = await readJournal(path)
    if (!swap) return
    const { clip } = swap
    const outcome = await run(swap, path)
    if (outcome === 'done') await onRecovered(clip)
    console.log(`[media] an edit that was left half-way is ${outcome}: ${clip}`)
  }

  async function begin(swap: Swap<Facts>): Promise<SwapOutcome> {
    const { clip, next, original, facts } = swap
    const waiting = findJournal(clip)
    if (waiting) {
      // An earlier edit still waits to be finished. This one must fail: it knows the clip only as it was before that.
      await recoverOne(waiting).catch((error: unknown) => console.error('[media] an edit still waits', error))
      return 'undone'
    }
    const journalPath = join(newJournals(), nameOf(clip))
    try {
      await access(clip) // it may have been moved or deleted while the new file was made
      await flushFile(next)
      await mkdir(dirname(journalPath), { recursive: true })
      if (original) await mkdir(dirname(original), { recursive: true })
      const stored = (path: string) => toStored(path, journalPath)
      const plan = { clip: stored(clip), next: stored(next), original: original && stored(original), facts }
      await writeJournal(journalPath, JSON.stringify(plan))
    } catch (error) {
      console.warn('[media] an edit could not be begun', error)
      return undoneBy(error)
    }
    return run(swap, journalPath).catch((error: unknown) => {
      console.error(`[media] an edit of ${clip} waits to be finished`, error)
      return 'waiting'
    })
  }

  return {
    isOpen: (clip) => findJournal(clip) !== undefined,
    swap: async (swap) => (await take(nameOf(swap.clip), () => begin(swap))) ?? 'undone',
    async recover() {
      const journals: string[] = []
      for (const folder of journalFolders)
        for (const name of await readdir(folder).catch(() => [])) if (isJournal(name)) journals.push(join(folder, name))
      for (const path of journals)
        await take(basename(path), () => recoverOne(path)).catch((error: unknown) =>
          console.error(`[media] the edit of ${path} could not be finished`, error),
        )
      const isDone = !journals.some((path) => existsSync(path))
      // An edit that begins now may need the room.
      if (isDone && taken.size === 0) await createJournalReserve(newJournals()).fill()
      return isDone
    },
  }
}

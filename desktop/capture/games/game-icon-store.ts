/*
 * Keeps one icon for each game that was clipped, taken from the game's program, and offers it to
 * the service when the catalogue has none. noteClipGame runs the steps in order: the picture file
 * is written, then its index entry, and only then may the offer start, so a newly saved entry
 * names a file that is already there. The index on disk outlives a restart, while the sets and
 * maps beside it last as long as the store. localIcons reads the same index and turns the files
 * into data URLs.
 */
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import type { GameIcon } from '../../../shared/bridge/media.ts'
import { isRealGameName, nameKeyOf } from '../../../shared/game-title.ts'
import { pngSquareSize } from '../../../shared/png-square-size.ts'
import { createJsonFile } from '../../files/json-file.ts'
import { replaceFile } from '../../files/replace-file.ts'
import { isGameProgram } from '../../platform/game-folders.ts'
import type { GameCatalogue } from './game-catalogue.ts'
import { isExcludedExecutable, type GameSource } from './game-programs.ts'
import { iconToPng } from './icon-picture.ts'
import { readIcon, type ExecutableIcon } from './read-icon.ts'

/**
 * pngSquareSize gives 0 for a picture that is not square, so this bound refuses those too.
 */
const LEAST_SIDE = 32
const MOST_BYTES = 512 * 1024
const MOST_READ_ERRORS = 3
/**
 * Only a bare digest passes, so an entry in the index cannot lead to a file outside the icon
 * folder.
 */
const ICON_FILE = /^[0-9a-f]{64}\.png$/

const storedIcon = z.object({
  name: z.string(),
  exePath: z.string(),
  /** Named after the picture's own digest. */
  file: z.string().regex(ICON_FILE),
  /** The service's answer to the offered icon; missing until then. */
  shared: z.string().exactOptional(),
})
type StoredIcon = z.infer<typeof storedIcon>
interface IconIndex {
  v: 1
  games: Readonly<Record<string, StoredIcon>>
}
/**
 * The entries stay unknown here and are checked one by one later, so that a single broken one does
 * not cost the whole index.
 */
const storedIndex = z.object({ games: z.record(z.string(), z.unknown()) })

/** The icons of the games that were played here, taken from their programs. */
export interface GameIconStore {
  /** Keeps the icon of a clip's game. Never throws. */
  noteClipGame(name: string, exePath: string | undefined, source: GameSource): Promise<void>
  localIcons(): Promise<GameIcon[]>
}

interface GameIconStoreOptions {
  userDataFolder: string
  catalogue: Pick<GameCatalogue, 'lookupUnmatchedIcons' | 'uploadProcessIcon'>
  /** Whether somebody is signed in, so that icons can be offered to the service. */
  canShare: () => boolean
  onChanged: () => void
  /** Digests of pictures that many programs carry, and that say nothing of the game. */
  genericIcons: readonly string[]
}

export function createGameIconStore(options: GameIconStoreOptions): GameIconStore {
  const { userDataFolder, catalogue, canShare, onChanged, genericIcons } = options
  const folder = join(userDataFolder, 'game-icons')
  const index = createJsonFile<IconIndex>({
    path: join(folder, 'index.json'),
    parse(stored) {
      const entries = Object.entries(storedIndex.parse(stored).games)
      const valid = entries.flatMap(([key, value]) => {
        const { data } = storedIcon.safeParse(value)
        return data ? [[key, data] as const] : []
      })
      return { v: 1, games: Object.fromEntries(valid) }
    },
    empty: () => ({ v: 1, games: {} }),
    warn(message, error, during) {
      const trouble = during === 'read' ? 'unreadable icon index, starting over' : 'could not write the icon index'
      console.warn(`[game-icons] ${trouble}: ${message}`, error)
    },
  })
  // Keys of games whose icon is being handled. A second clip of the same game is skipped
  // meanwhile, not queued.
  const inWork = new Set<string>()
  // Program paths that are not read again until the store is created anew.
  const iconless = new Set<string>()
  const readErrors = new Map<string, number>()
  // Data URLs by file name. The name is the digest of the content, so a cached URL cannot go
  // stale.
  const addresses = new Map<string, string>()

  // A game whose key is a word like "constructor" must not find what plain objects inherit.
  const known = (key: string) => (Object.hasOwn(index.current.games, key) ? index.current.games[key] : undefined)
  const save = (key: string, icon: StoredIcon) =>
    index.update(({ v, games }) => ({ v, games: { ...games, [key]: icon } }))

  /** The program's icon, when it is fit to stand for a game. */
  async function takePicture(exePath: string) {
    let icon: ExecutableIcon | undefined
    try {
      icon = await readIcon(exePath)
    } catch {
      // A failed read may pass, so the program gets another try with a later clip; the third
      // failure puts it among the iconless.
      const errors = (readErrors.get(exePath) ?? 0) + 1
      readErrors.set(exePath, errors)
      if (errors >= MOST_READ_ERRORS) iconless.add(exePath)
      return undefined
    }
    const png = icon && iconToPng(icon)
    const digest = png && createHash('sha256').update(png).digest('hex')
    const isFit = png && pngSquareSize(png) >= LEAST_SIDE && png.length <= MOST_BYTES
    if (digest && isFit && !genericIcons.includes(digest)) return { png, file: `${digest}.png` }
    // The program was read but has no fitting picture, which is final at once, unlike a failed
    // read.
    iconless.add(exePath)
    return undefined
  }

  async function keepIcon(key: string, name: string, exePath: string) {
    const former = known(key)
    // While the path is the same and the file still exists, the program is not read again. A
    // deleted file is made anew.
    if (former?.exePath === exePath && existsSync(join(folder, former.file))) return former
    const picture = iconless.has(exePath) ? undefined : await takePicture(exePath)
    if (!picture) return undefined
    const { png, file } = picture
    await mkdir(folder, { recursive: true })
    await replaceFile(join(folder, file), png)
    // The service's answer belongs to the picture, not to the path: a game that moved keeps it, a
    // new picture is offered afresh.
    const shared = former?.file === file ? former.shared : undefined
    const icon: StoredIcon = { name, exePath, file, ...(shared && { shared }) }
    // An icon whose entry was not saved counts as not kept, so nobody is told of it and it is not
    // offered.
    if (!(await save(key, icon))) return undefined
    onChanged()
    return icon
  }

  async function offer(key: string, icon: StoredIcon) {
    const state = await catalogue.lookupUnmatchedIcons(icon.name)
    // Nothing is saved here, so the next clip of the game asks again.
    if (state === 'pending') return
    const shared =
      state === 'has-icon'
        ? 'HAS_ICON'
        : await catalogue.uploadProcessIcon(icon.name, icon.exePath, await readFile(join(folder, icon.file)))
    if (shared) await save(key, { ...icon, shared })
  }

  async function addressOf(file: string) {
    const address =
      addresses.get(file) ?? `data:image/png;base64,${(await readFile(join(folder, file))).toString('base64')}`
    addresses.set(file, address)
    return address
  }

  return {
    async noteClipGame(name, exePath, source) {
      const key = nameKeyOf(name)
      if (!exePath || !key || !isRealGameName(name) || isExcludedExecutable(exePath) || inWork.has(key)) return
      // No await stands between the check above and this line, so two calls for one game cannot
      // both get through.
      inWork.add(key)
      try {
        const icon = await keepIcon(key, name, exePath)
        // A game that the player named is kept here but not offered; a window counts only if its
        // program passes isGameProgram.
        const isSurelyGame = source === 'overwolf' || (source === 'window' && isGameProgram(exePath))
        if (icon && !icon.shared && isSurelyGame && canShare()) await offer(key, icon).catch(() => undefined) // the next clip of the game offers it again
      } catch (error) {
        console.warn('[recorder] could not record the clip game icon', error)
      } finally {
        inWork.delete(key)
      }
    },
    async localIcons() {
      const icons = Object.values(index.current.games).map(async ({ name, file }) => {
        const iconUrl = await addressOf(file).catch(() => undefined) // somebody has deleted the file
        return iconUrl ? [{ name, iconUrl }] : []
      })
      return (await Promise.all(icons)).flat()
    },
  }
}

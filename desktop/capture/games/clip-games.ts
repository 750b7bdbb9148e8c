import { nameOfForeground } from '../../../shared/game-title.ts'
import type { GameCatalogue } from './game-catalogue.ts'
import type { GameIconStore } from './game-icon-store.ts'
import { isExcludedExecutable, programKeyOf, type GameSource } from './game-programs.ts'

type ProgramGames = Readonly<Record<string, string>>

/** A window that may show the game. */
interface GameWindow {
  processName: string
  title: string
  processPath?: string | undefined
}

export interface ClipGame {
  name: string
  program?: string
  /** The player has chosen this game for the program. */
  picked?: true
}

/** Which game a new clip shows. */
export interface ClipGames {
  resolveClipGame(): Promise<ClipGame | undefined>
  /** From now on the program's clips show this game. False for launchers and the like, which start many games. */
  remember(program: string, game: string): Promise<boolean>
}

export function createClipGames({
  overlayGame,
  foreground,
  heldGame,
  catalogue,
  icons,
  settings,
}: {
  overlayGame: () => { name?: string | undefined; path?: string | undefined }
  foreground: () => Promise<(GameWindow & { isGame: boolean }) | undefined>
  /** The game that the player is in while another window is in front. */
  heldGame: () => GameWindow | undefined
  catalogue: Pick<GameCatalogue, 'resolveGameName' | 'steamCatalogEntry'>
  icons: Pick<GameIconStore, 'noteClipGame'>
  settings: {
    read(): { programGames?: ProgramGames | undefined }
    update(
      change: (now: { programGames?: ProgramGames | undefined }) => { programGames: Record<string, string> },
    ): Promise<void>
  }
}): ClipGames {
  function pickedGameOf(program: string | undefined) {
    const games = settings.read().programGames ?? {}
    const key = program === undefined ? '' : programKeyOf(program)
    return Object.hasOwn(games, key) ? games[key] : undefined
  }

  async function nameOf(path: string | undefined, name: string) {
    const [steamGame, canonicalName] = await Promise.all([
      path ? catalogue.steamCatalogEntry(path) : undefined,
      catalogue.resolveGameName(name),
    ])
    return steamGame?.name ?? canonicalName
  }

  async function findGameWindow() {
    const inFront = await foreground().catch(() => undefined)
    return inFront?.isGame ? inFront : heldGame()
  }

  async function findGame(): Promise<
    { name: string; path?: string | undefined; program?: string | undefined; source: GameSource } | undefined
  > {
    const { name, path } = overlayGame()
    if (name) return { name, path, program: path, source: 'overwolf' }
    const window = await findGameWindow()
    if (!window) return undefined
    const { processPath, processName } = window
    const program = processPath || processName || undefined
    return { name: nameOfForeground({ ...window, isGame: true }), path: processPath, program, source: 'window' }
  }

  return {
    async resolveClipGame() {
      const game = await findGame()
      if (!game) return undefined
      const { path, program } = game
      const picked = pickedGameOf(program)
      const name = picked ?? (await nameOf(path, game.name))
      // The clip does not wait for the icon.
      icons
        .noteClipGame(name, path, picked ? 'player' : game.source)
        .catch((error: unknown) => console.warn('[recorder] could not record the clip game icon', error))
      return { name, ...(program && { program }), ...(picked && { picked: true }) }
    },
    async remember(program, game) {
      const key = programKeyOf(program)
      if (!key || !game || isExcludedExecutable(program)) return false
      await settings.update(({ programGames }) => ({ programGames: { ...programGames, [key]: game } }))
      return true
    },
  }
}

import { nameOfForeground } from '../../../shared/game-title.ts'
import type { GameCatalogue } from './game-catalogue.ts'
import type { GameIconStore } from './game-icon-store.ts'
import { isExcludedExecutable, programKeyOf } from './game-programs.ts'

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

/** What tells of a running game: the overlay's word for it, or its window. */
export type KnownGame = { name: string; path?: string | undefined } | { window: GameWindow }

/** Gives games the names that players know them by. */
export interface ClipGames {
  /** The game that a new clip shows. */
  resolveClipGame(): Promise<ClipGame | undefined>
  nameGame(game: KnownGame): Promise<string>
  /** The game that the player has picked for a program. */
  chosenFor(program: string): string | undefined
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
  function chosenFor(program: string) {
    const games = settings.read().programGames ?? {}
    const key = programKeyOf(program)
    return Object.hasOwn(games, key) ? games[key] : undefined
  }

  async function catalogueNameOf(path: string | undefined, name: string) {
    const [steamGame, canonicalName] = await Promise.all([
      path ? catalogue.steamCatalogEntry(path) : undefined,
      catalogue.resolveGameName(name),
    ])
    return steamGame?.name ?? canonicalName
  }

  async function identify(game: KnownGame) {
    const path = 'window' in game ? game.window.processPath : game.path
    const program = path || ('window' in game ? game.window.processName : undefined) || undefined
    const picked = program && chosenFor(program)
    const known = 'window' in game ? nameOfForeground({ ...game.window, isGame: true }) : game.name
    return { path, program, picked, name: picked ?? (await catalogueNameOf(path, known)) }
  }

  async function findGame(): Promise<KnownGame | undefined> {
    const { name, path } = overlayGame()
    if (name) return { name, path }
    const inFront = await foreground().catch((error: unknown) => {
      console.warn('[recorder] could not resolve clip game', error)
      return undefined
    })
    const window = inFront?.isGame ? inFront : heldGame()
    return window && { window }
  }

  return {
    async resolveClipGame() {
      const game = await findGame()
      if (!game) return undefined
      const { name, path, program, picked } = await identify(game)
      // The clip does not wait for the icon.
      void icons.noteClipGame(name, path, picked ? 'player' : 'window' in game ? 'window' : 'overwolf')
      return { name, ...(program && { program }), ...(picked && { picked: true }) }
    },
    nameGame: async (game) => (await identify(game)).name,
    chosenFor,
    async remember(program, game) {
      const key = programKeyOf(program)
      if (!key || !game || isExcludedExecutable(program)) return false
      await settings.update(({ programGames }) => ({ programGames: { ...programGames, [key]: game } }))
      return true
    },
  }
}

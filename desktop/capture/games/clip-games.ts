import { nameOfForeground } from '../../../shared/game-title.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import type { ChosenGames } from './chosen-games.ts'
import type { GameCatalogue } from './game-catalogue.ts'
import type { GameIconStore } from './game-icon-store.ts'

/** A window that may show the game. */
interface GameWindow {
  processName: string
  title: string
  processPath?: string | undefined
}

interface ClipGame {
  name: string
  program?: string
  /** The player has chosen this game for the program. */
  picked?: true
}

/** What tells of a running game: the overlay's word for it, or its window. */
type KnownGame = { name: string; path?: string | undefined } | { window: GameWindow }

/** Gives games the names that players know them by. */
export interface ClipGames {
  /** The game that a new clip shows. */
  resolveClipGame(): Promise<ClipGame | undefined>
  /** The name of the game that is being recorded; undefined until something tells of it. */
  armedGameName(): Promise<string | undefined>
}

export function createClipGames({
  overlayGame,
  foreground,
  heldGame,
  catalogue,
  icons,
  chosenFor,
}: {
  overlayGame: () => { name?: string | undefined; path?: string | undefined }
  foreground: () => Promise<(GameWindow & { isGame: boolean }) | undefined>
  /** The game that the player is in while another window is in front. */
  heldGame: () => GameWindow | undefined
  catalogue: Pick<GameCatalogue, 'resolveGameName' | 'steamCatalogEntry'>
  icons: Pick<GameIconStore, 'noteClipGame'>
  chosenFor: ChosenGames['chosenFor']
}): ClipGames {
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

  /** Names that are being looked up. */
  const lookups = createSharedTasks<string>()
  const nameOnce = (game: KnownGame) => lookups.share(JSON.stringify(game), async () => (await identify(game)).name)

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
    async armedGameName() {
      const { name, path } = overlayGame()
      if (name) return nameOnce({ name, path })
      const window = heldGame()
      return window && nameOnce({ window })
    },
  }
}

import { chance } from '../data/sample-random.ts'
import type { Store } from '../data/store.ts'
import { games } from '../games/catalogue.ts'
import type { Game } from '../games/records.ts'

export const ENRICHMENT_TYPES = ['tag_mapping', 'description', 'content_safety', 'theme_inference'] as const
export type EnrichmentType = (typeof ENRICHMENT_TYPES)[number]

/** Marks of games: what must still be done for them, or what is wrong with them. */
type Mark =
  /** The games that wait for this enrichment. */
  | EnrichmentType
  | 'icon-lookup-failed'
  /** The game has more than six tags, which is the limit. */
  | 'overtagged'
  | 'no-language'
  /** The game is for adults only, even if nobody has noticed yet. */
  | 'explicit'
  /** The game was recognised as explicit, so searches don't find it. */
  | 'flagged'
  | 'removed'

interface GameMark {
  externalGameId: string
  mark: Mark
}

const among = (share: number, seed: string) => (game: Game) => !game.picture && chance(seed, game.name) < share
const isAdult = among(0.015, 'adult')

const samples: Readonly<Record<Exclude<Mark, 'removed'>, (game: Game) => boolean>> = {
  tag_mapping: ({ tags }) => !tags,
  description: ({ description }) => !description,
  content_safety: ({ source }) => source === 'NINTENDO',
  theme_inference: ({ source, themes }) => source === 'STEAM' && !themes,
  'icon-lookup-failed': among(0.12, 'icon'),
  overtagged: among(0.06, 'tags'),
  'no-language': among(0.3, 'language'),
  explicit: (game) => !!game.developer && isAdult(game),
  flagged: (game) =>
    !!game.developer && (isAdult(game) ? chance('noticed', game.name) < 0.5 : among(0.01, 'strict')(game)),
}

export type GameMarks = ReturnType<typeof createGameMarks>

export function createGameMarks({ store }: { store: Store }) {
  const marks = store.table<GameMark>(
    'game-marks',
    ({ externalGameId, mark }) => `${mark} ${externalGameId}`,
    () =>
      Object.entries(samples).flatMap(([mark, fits]) =>
        games.filter(fits).map(({ externalGameId }) => ({ externalGameId, mark: mark as Mark })),
      ),
  )
  const gamesWith = (mark: Mark) =>
    marks.filter((each) => each.mark === mark).map(({ externalGameId }) => externalGameId)

  return {
    gamesWith,
    set(mark: Mark, gameIds: readonly string[]) {
      for (const externalGameId of gameIds) marks.put({ externalGameId, mark })
    },
    /** Returns how many games had the mark. */
    clear(mark: Mark, gameIds: readonly string[] = gamesWith(mark)) {
      const cleared = new Set(gameIds)
      return marks.remove((each) => each.mark === mark && cleared.has(each.externalGameId))
    },
    /** Whether searches find the game. */
    isListed: ({ externalGameId }: Game) =>
      !marks.find(
        (each) => each.externalGameId === externalGameId && (each.mark === 'flagged' || each.mark === 'removed'),
      ),
  }
}

/*
 * Serves the game catalogue: searches, lookups by name or id, the paged list, and experiences in
 * Roblox. Handlers find games through `catalogue.ts`, then shape them with the local `view`, which
 * adds an icon where the game has no picture. Searches leave out games that `gameMarks` doesn't
 * list. A failed lookup by id is refused as not found, while the batch search simply omits the
 * name.
 */
import { z } from 'zod'
import type { GameMatch } from '../../../shared/service/games.ts'
import { notFound } from '../http/refusal.ts'
import { route, type Route, type Sent } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { findExperience, findGame, findGameById, games, searchGames } from './catalogue.ts'
import type { Game } from './records.ts'
import { experienceView, gameView } from './views.ts'

/** For a game that isn't in the catalogue: only its icon is known. */
const UNKNOWN_GAME = { externalGameId: undefined, name: undefined, storeImageUrl: undefined, iconPending: false }

export function gameRoutes({ files, gameIcons, gameMarks }: Service): Route[] {
  // The game's own picture comes first, then one from `gameIcons`, and null if neither exists.
  function view(game: Game) {
    const known = gameView(files, game)
    return { ...known, iconUrl: known.iconUrl ?? gameIcons.pictureOf(game.name, game) ?? null }
  }

  return [
    route('GET /api/games/search/unified', { access: 'anyone' }, ({ query }) => {
      // A missing size, 0 or text that isn't a number falls back to 10, and larger sizes stop at
      // 50.
      const size = Math.min(Number(query.get('size')) || 10, 50)
      // Pages count from 0: page 2 with size 10 starts at index 20.
      const start = (Number(query.get('page')) || 0) * size
      // Filtering comes before slicing; the other way round, unlisted games would leave gaps in
      // the pages.
      return searchGames(query.get('query') ?? '')
        .filter(gameMarks.isListed)
        .slice(start, start + size)
        .map((game) => ({ gameType: 'EXTERNAL', externalGame: view(game) }))
    }),
    route('GET /api/games/external/search', { access: 'anyone' }, ({ query }) =>
      searchGames(query.get('query') ?? '', query.get('source'))
        .filter(gameMarks.isListed)
        .map(view),
    ),
    route(
      'POST /api/games/external/search/batch',
      { access: 'anyone', body: z.array(z.string().max(300)).max(100), perMinute: 300 },
      ({ body, query }) => {
        const asksForIcons = query.get('unmatchedIcons') === 'true'
        // Answers are kept under the name as it was asked, not the catalogue's spelling, so that
        // the caller can match them. A name asked twice gets one answer.
        const answers = new Map<string, Sent<GameMatch>>()
        for (const name of body) {
          const game = findGame(name)
          // An icon is looked up here only if no game was found and the caller asked for such
          // icons. Otherwise the value is false and the name gets no answer.
          const iconUrl = !game && asksForIcons && gameIcons.pictureOf(name)
          if (game) answers.set(name, { ...view(game), iconPending: false })
          else if (iconUrl) answers.set(name, { ...UNKNOWN_GAME, iconUrl })
        }
        // A map would turn into an empty object as JSON, so its entries are copied to a plain one.
        return Object.fromEntries(answers)
      },
    ),
    route('GET /api/games/external/steam/:appId', { access: 'anyone' }, ({ params }) => {
      // This searches `games`, so the answer shows the main shop: app 9900103 gives Driftline 88
      // with EPIC as its source.
      const game = games.find(({ steamAppId }) => steamAppId === params.appId)
      if (!game) throw notFound('game')
      return view(game)
    }),
    route('GET /api/games/external/:externalGameId', { access: 'anyone' }, ({ params }) => {
      // Here the id picks the shop as well, and the answer carries that shop's price and link.
      const game = findGameById(params.externalGameId)
      if (!game) throw notFound('game')
      return view(game)
    }),
    route('GET /api/games/external', { access: 'anyone' }, ({ query }) => {
      // Works as in the unified search, but with 20 as the default and 100 as the limit.
      const size = Math.min(Number(query.get('size')) || 20, 100)
      const start = (Number(query.get('page')) || 0) * size
      const source = query.get('source')
      // An empty or missing source keeps the games of all shops. The filter runs first, so pages
      // count within the chosen shop.
      return games
        .filter((game) => !source || game.source === source)
        .slice(start, start + size)
        .map(view)
    }),
    route('POST /api/ugc/roblox/:experienceId', { access: 'player' }, ({ params }) => {
      const experience = findExperience(params.experienceId)
      if (!experience) throw notFound('experience')
      return experienceView(files, experience)
    }),
    // Plays the public status list of the platform for game events, which the host reads.
    route('GET /platform/gamestatus_prod.json', { access: 'anyone' }, () => [
      { game_id: 21_566, state: 1, disabled: false, disabled_electron: false },
      { game_id: 21_640, state: 1, disabled: false, disabled_electron: false },
      { game_id: 10_844, state: 3, disabled: false, disabled_electron: false },
      { game_id: 22_730, state: 1, disabled: false, disabled_electron: false, min_gep_version_electron: '1.0.0' },
    ]),
  ]
}

import { z } from 'zod'
import { nameKeyOf } from '../../../shared/game-title.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { findExperience, findGame, findGameById, games, searchGames } from './catalogue.ts'
import type { Game } from './records.ts'
import { gameView } from './views.ts'

const MAX_ICON_BYTES = 512 * 1024

export function gameRoutes({ files, reports }: Service): Route[] {
  const view = (game: Game) => gameView(files, game)

  /** Someone offered an icon for a game that has none yet. */
  const hasOfferedIcon = (name: string) =>
    reports
      .contentsOf('process-icon')
      .some((content) => nameKeyOf((content as { gameName: string }).gameName) === nameKeyOf(name))

  return [
    route('GET /api/games/search/unified', { access: 'anyone' }, ({ query }) => {
      const size = Math.min(Number(query.get('size')) || 10, 50)
      const start = (Number(query.get('page')) || 0) * size
      return searchGames(query.get('query') ?? '')
        .slice(start, start + size)
        .map((game) => ({ gameType: 'EXTERNAL', externalGame: view(game) }))
    }),
    route('GET /api/games/external/search', { access: 'anyone' }, ({ query }) =>
      searchGames(query.get('query') ?? '', query.get('source')).map(view),
    ),
    route(
      'POST /api/games/external/search/batch',
      { access: 'anyone', body: z.array(z.string().max(300)).max(100), perMinute: 300 },
      ({ body, query }) => {
        const asksForIcons = query.get('unmatchedIcons') === 'true'
        const answers = new Map<string, unknown>()
        for (const name of body) {
          const game = findGame(name)
          if (game) answers.set(name, view(game))
          else if (asksForIcons && hasOfferedIcon(name)) answers.set(name, { iconPending: true })
        }
        return Object.fromEntries(answers)
      },
    ),
    route('GET /api/games/external/steam/:appId', { access: 'anyone' }, ({ params }) => {
      const game = games.find(({ steamAppId }) => steamAppId === params.appId)
      if (!game) throw notFound('game')
      return view(game)
    }),
    route('GET /api/games/external/:id', { access: 'anyone' }, ({ params }) => {
      const game = findGameById(params.id)
      if (!game) throw notFound('game')
      return view(game)
    }),
    route('GET /api/games/external', { access: 'anyone' }, ({ query }) => {
      const size = Math.min(Number(query.get('size')) || 20, 100)
      const start = (Number(query.get('page')) || 0) * size
      const source = query.get('source')
      return games
        .filter((game) => !source || game.source === source)
        .slice(start, start + size)
        .map(view)
    }),
    route('POST /api/games/process-icons', { access: 'player', perMinute: 60 }, async ({ form, player }) => {
      const body = await form()
      const [file, gameName, executable] = [
        body.get('file'),
        String(body.get('gameName') ?? '').trim(),
        body.get('executable'),
      ]
      if (!(file instanceof File) || !gameName)
        throw new Refusal(400, 'INVALID', 'A picture and a game name are needed')
      const bytes = Buffer.from(await file.arrayBuffer())
      const isPng = bytes.subarray(1, 4).toString('latin1') === 'PNG'
      if (!isPng || bytes.length > MAX_ICON_BYTES) throw new Refusal(422, 'BAD_ICON', 'The icon must be a small PNG')
      if (findGame(gameName)?.picture) return { outcome: 'HAS_ICON' }
      const png = bytes.toString('base64')
      reports.file(player, 'process-icon', { gameName, executable: String(executable ?? ''), png })
      return { outcome: 'ACCEPTED' }
    }),
    route('POST /api/ugc/roblox/:experienceId', { access: 'player' }, ({ params }) => {
      const experience = findExperience(params.experienceId)
      if (!experience) throw notFound('experience')
      return experience
    }),
    // The game platform's public list of how its events fare, which the host reads beside the service.
    route('GET /platform/gamestatus_prod.json', { access: 'anyone' }, () => [
      { game_id: 21_566, state: 1, disabled: false, disabled_electron: false },
      { game_id: 21_640, state: 1, disabled: false, disabled_electron: false },
      { game_id: 10_844, state: 3, disabled: false, disabled_electron: false },
      { game_id: 22_730, state: 1, disabled: false, disabled_electron: false, min_gep_version_electron: '1.0.0' },
    ]),
  ]
}

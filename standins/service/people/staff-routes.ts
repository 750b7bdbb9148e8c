/*
 * Lists players for staff, sets the verified and developer badges, awards a game jam win and
 * deletes accounts. The handlers keep no data of their own but work through the service's topics,
 * and the list needs console access while the rest need admin. Both badge routes share one helper,
 * which stores the change before it signals the player.
 */
import { pageOf } from '../http/paging.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { deletePlayer } from './delete-player.ts'
import type { Player } from './records.ts'

/** Lets staff find and change players. */
export function staffUserRoutes(service: Service): Route[] {
  const { people, achievements, notifications, moderationLog } = service

  function change(params: Pick<Player, 'userId'>, badges: Partial<Pick<Player, 'verified' | 'developer'>>) {
    people.change(params, badges)
    notifications.signal(params.userId, 'USER_UPDATED')
  }

  return [
    route('GET /api/users', { access: 'console' }, ({ query }) => {
      // A missing or empty filter lets every card through; otherwise the whole name must match,
      // whatever its case.
      const name = query.get('displayNameFilter.equals')?.toLowerCase()
      const found = people.cards().filter(({ displayName }) => !name || displayName.toLowerCase() === name)
      return pageOf(found, query, (card) => card)
    }),
    route('PATCH /api/management/users/:userId/verified', { access: 'admin' }, ({ params, query }) =>
      change(params, { verified: query.get('verified') === 'true' }),
    ),
    route('PATCH /api/management/users/:userId/developer', { access: 'admin' }, ({ params, query }) =>
      change(params, { developer: query.get('developer') === 'true' }),
    ),
    route('POST /api/management/users/:userId/game-jam-winner', { access: 'admin' }, ({ params }) =>
      achievements.award(people.find(params.userId), 'GAME_JAM_WINNER'),
    ),
    route('DELETE /api/management/users/:userId', { access: 'admin' }, async ({ player: moderator, params }) => {
      // Looked up before the deletion, since the log entry needs the id afterwards. If the
      // deletion throws, nothing is logged.
      const player = people.find(params.userId)
      await deletePlayer(service, player)
      moderationLog.add(moderator, 'PURGE_USER_CONTENT', { userId: player.userId, note: 'The account was deleted' })
    }),
  ]
}

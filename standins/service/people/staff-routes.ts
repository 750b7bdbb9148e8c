import { pageOf } from '../http/paging.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { deletePlayer } from './delete-player.ts'

/** Players as staff find and change them. */
export function staffUserRoutes(service: Service): Route[] {
  const { people, achievements, notifications, moderationLog } = service

  const badgeRoute = (badge: 'verified' | 'developer') =>
    route(`PATCH /api/management/users/:userId/${badge}`, { access: 'admin' }, ({ params, query }) => {
      const { userId } = people.change(params, { [badge]: query.get(badge) === 'true' })
      notifications.signal(userId, 'USER_UPDATED')
    })

  return [
    route('GET /api/users', { access: 'console' }, ({ query }) => {
      const name = query.get('displayNameFilter.equals')?.toLowerCase()
      const found = people.cards().filter(({ displayName }) => !name || displayName.toLowerCase() === name)
      return pageOf(found, query, (card) => card)
    }),
    badgeRoute('verified'),
    badgeRoute('developer'),
    route('POST /api/management/users/:userId/game-jam-winner', { access: 'admin' }, ({ params }) =>
      achievements.award(people.find(params.userId), 'GAME_JAM_WINNER'),
    ),
    route('DELETE /api/management/users/:userId', { access: 'admin' }, async ({ player: moderator, params }) => {
      const player = people.find(params.userId)
      await deletePlayer(service, player)
      moderationLog.add(moderator, 'PURGE_USER_CONTENT', { userId: player.userId, note: 'The account was deleted' })
    }),
  ]
}

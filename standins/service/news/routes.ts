/*
 * Serves players their latest news digest, and answers 202 while it is still being written.
 */
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'

export const newsRoutes = ({ news }: Service): Route[] => [
  route('GET /api/me/news-digest/latest', { access: 'player' }, ({ player }) => {
    const digest = news.latestFor(player)
    return digest === 'working' ? reply(202) : digest
  }),
]

import { notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'

export const configRoutes = ({ config }: Service): Route[] => [
  route('GET /api/config/features', { access: 'anyone' }, () => ({
    activities: true,
    pathlume: true,
    mixedFeed: false,
  })),
  route('GET /api/config/:key', { access: 'anyone' }, ({ params: { key } }) => {
    const entry = config.get(key)
    if (!entry) throw notFound('setting')
    return entry
  }),
  route('GET /api/update-log/current', { access: 'visitor' }, () => ({
    version: '3.4.0',
    title: 'Clips find their way home',
    body: [
      'Your clips now keep their game, their moments and their title wherever they go.',
      '',
      '- **Save the last 30 seconds** with F7, even before you know it was worth it.',
      '- **Share with friends**: clips land straight in their library.',
      '- Quieter notifications. You said so. Twice.',
    ].join('\n'),
  })),
]

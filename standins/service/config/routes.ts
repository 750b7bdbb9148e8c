import { z } from 'zod'
import { notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'

const version = z.string().regex(/^\d+\.\d+\.\d+$/, 'Not a version')
/** Clients below a floor ask for an update. */
const floor = z.object({ key: z.enum(['FRONTEND_VERSION', 'DESKTOP_MIN_VERSION']), value: version })
const setting = z.union([floor, z.object({ key: z.enum(['PROMO_MESSAGE', 'GAME_JAM_ACTIVE']), value: z.string() })])

const note = z.object({
  version: z.string().trim().min(1),
  title: z.string().trim().min(1),
  body: z.string().regex(/\S/),
  active: z.boolean(),
})

export const configRoutes = ({ config, events, updateLog }: Service): Route[] => [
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
  route('PATCH /api/management/config', { access: 'admin', body: setting }, ({ body }) => {
    const entry = config.put(body)
    if (floor.safeParse(entry).success) events.send('everybody', { name: 'version-floor', data: entry })
    return entry
  }),

  route('GET /api/update-log/current', { access: 'visitor' }, () => {
    const log = updateLog.current()
    return log?.active ? { version: log.version, title: log.title, body: log.body } : undefined
  }),
  route('GET /api/update-log/manage', { access: 'admin' }, () => updateLog.current()),
  route('PATCH /api/update-log/manage', { access: 'admin', body: note }, ({ body }) => updateLog.save(body)),
]

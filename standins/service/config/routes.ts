/*
 * Serves named settings and the update note to clients, and lets admins change both. Bodies are
 * checked by the schemas before a handler runs, so handlers pass them straight on to the stores. A
 * changed version floor is also sent to everybody as an event.
 */
import { z } from 'zod'
import type { AppConfigKey } from '../../../shared/service/config.ts'
import { notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'

const version = z.string().regex(/^\d+\.\d+\.\d+$/, 'Not a version')
const FLOORS = ['FRONTEND_VERSION', 'DESKTOP_MIN_VERSION'] as const satisfies AppConfigKey[]
const OTHERS = ['PROMO_MESSAGE', 'GAME_JAM_ACTIVE'] as const satisfies AppConfigKey[]
/** Clients that are older than this version ask for an update. */
const floor = z.object({ key: z.enum(FLOORS), value: version })
/**
 * Ties the form of the value to its key: `DESKTOP_MIN_VERSION` with "4.0" fits neither half and is
 * refused, while `PROMO_MESSAGE` takes any string.
 */
const setting = z.union([floor, z.object({ key: z.enum(OTHERS), value: z.string() })])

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
    // Searching the lists also narrows the type of the key. A listed key without a row answers
    // null instead of a refusal.
    const known = [...FLOORS, ...OTHERS].find((each) => each === key)
    if (!known) throw notFound('setting')
    return config.get(known) ?? { key: known, value: null } // not set yet
  }),
  route('PATCH /api/management/config', { access: 'admin', body: setting }, ({ body }) => {
    const entry = config.put(body)
    // Used as a test of the key, so a new `PROMO_MESSAGE` sends no event.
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

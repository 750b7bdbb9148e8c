/*
 * Serves the theme of a profile and the collection of themes a player has saved. Routes that
 * change something first refuse a player who isn't the one in the address, then work on the
 * profiles store. Changes to the profile's own theme are signalled to the player, while saved
 * themes are separate records that don't touch the profile. Creating and importing share one
 * helper, which enforces the limit and stores the request's key, so that a repeated request can be
 * matched to its theme.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { findGameById } from '../games/catalogue.ts'
import { createOnce } from '../http/once.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import { refuseForeign } from '../people/own.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { makeTheme } from './make-theme.ts'
import type { SavedTheme } from './records.ts'
import { changeTheme, looksView, themeFields, themeLooks, themeView } from './theme.ts'
import { readThemeFile } from './theme-file.ts'

const MAX_SAVED = 20
/** One that sets everything has 1300. The time to read a file grows with their square. */
const MOST_FILE_LETTERS = 10_000
/** How long a player must wait before making another theme, because it takes much work. */
const PAUSE_MS = 2 * 60_000

/**
 * Trimmed before the length is checked, so a name of nothing but spaces is refused.
 */
const themeName = z.string().trim().min(1).max(40)
const wish = z.object({
  colorMode: z.enum(['LIGHT', 'DARK']).default('DARK'),
  notes: z.string().trim().max(100).default(''),
  externalGameId: z.string().optional(),
})

/**
 * Leaves out the owner and the request key, which stay inside the service.
 */
const view = ({ savedProfileThemeId, name, theme, createdAt }: SavedTheme) => ({
  savedProfileThemeId,
  name,
  theme: looksView(theme),
  createdAt,
})

export function themeRoutes(service: Service): Route[] {
  const { people, profiles, achievements, notifications, now } = service
  const saved = profiles.savedThemes
  // Finds the theme that an earlier request stored under the same key. This depends on keep
  // writing requestKey into the record.
  const savedOnce = createOnce((key) => saved.find(({ requestKey }) => requestKey === key))

  const ownedBy = ({ userId }: Player) => saved.filter(({ ownerId }) => ownerId === userId)

  function keep(player: Player, { name, theme }: Pick<SavedTheme, 'name' | 'theme'>, requestKey: string) {
    // Counted before storing: with 19 themes one more fits, with 20 the request fails with 409.
    if (ownedBy(player).length >= MAX_SAVED) throw new Refusal(409, 'TOO_MANY', `You can keep ${MAX_SAVED} themes`)
    // Merging into an empty theme drops fields with null, so a saved theme holds only what is
    // really set.
    return saved.put({
      savedProfileThemeId: randomUUID(),
      ownerId: player.userId,
      name,
      theme: changeTheme({}, theme),
      createdAt: new Date(now()).toISOString(),
      requestKey,
    })
  }

  // Finds a theme for changing or deleting. A theme that doesn't exist and one that belongs to
  // somebody else give the same answer, so the ids of others can't be probed.
  function findOwn(player: Player, { userId, themeId }: { userId: string; themeId: string }) {
    refuseForeign(player, userId)
    const found = saved.get(themeId)
    if (found?.ownerId !== userId) throw notFound('theme')
    return found
  }

  return [
    route('GET /api/users/:userId/profile/theme', { access: 'visitor' }, ({ params: { userId }, player }) => {
      const { theme } = profiles.pageOf(userId)
      return theme && people.mayRead(player, userId) ? themeView(theme) : undefined
    }),
    route(
      'PATCH /api/users/:userId/profile/theme',
      { access: 'player', body: themeFields },
      ({ params, player, body }) => {
        refuseForeign(player, params.userId)
        const theme = profiles.changeTheme(player, body)
        notifications.signal(player.userId, 'USER_UPDATED')
        achievements.review(player)
        return themeView(theme)
      },
    ),
    route('DELETE /api/users/:userId/profile/theme', { access: 'player' }, ({ params, player }) => {
      refuseForeign(player, params.userId)
      profiles.change(player, { theme: undefined })
      notifications.signal(player.userId, 'USER_UPDATED')
    }),
    route(
      'POST /api/users/:userId/profile/theme/generate',
      { access: 'player', body: wish },
      ({ params, player, body: { externalGameId, ...wishes } }) => {
        refuseForeign(player, params.userId)
        const { themeMadeAt } = profiles.pageOf(player.userId)
        // What remains of the pause, in milliseconds. For a theme made 30 seconds ago this is
        // 120,000 − 30,000 = 90,000, so Retry-After says 90. Without an earlier theme it is 0 and
        // the request passes.
        const left = themeMadeAt ? Date.parse(themeMadeAt) + PAUSE_MS - now() : 0
        if (left > 0) {
          const headers = { 'Retry-After': String(Math.ceil(left / 1000)) }
          throw new Refusal(429, 'TOO_MANY_REQUESTS', 'Wait two minutes between themes', headers)
        }
        // Noted before the work begins, so the pause also applies if making the theme fails. The
        // new theme is only returned; the profile keeps its old one.
        profiles.change(player, { themeMadeAt: new Date(now()).toISOString() })
        return looksView(makeTheme({ ...wishes, game: findGameById(externalGameId) }))
      },
    ),

    route('GET /api/users/:userId/profile/saved-themes', { access: 'player' }, ({ params, player }) => {
      refuseForeign(player, params.userId)
      return ownedBy(player).map(view)
    }),
    route(
      'POST /api/users/:userId/profile/saved-themes',
      { access: 'player', body: z.object({ name: themeName, theme: themeLooks }) },
      async (call) => {
        refuseForeign(call.player, call.params.userId)
        return reply(201, view(await savedOnce(call, async (key) => keep(call.player, call.body, key))))
      },
    ),
    route(
      'POST /api/users/:userId/profile/saved-themes/import',
      { access: 'player', body: z.object({ yaml: z.string().max(MOST_FILE_LETTERS) }), perMinute: MAX_SAVED },
      async (call) => {
        refuseForeign(call.player, call.params.userId)
        const { droppedFields, ...read } = readThemeFile(call.body.yaml)
        return reply(201, {
          theme: view(await savedOnce(call, async (key) => keep(call.player, read, key))),
          droppedFields,
        })
      },
    ),
    route(
      'PATCH /api/users/:userId/profile/saved-themes/:themeId',
      { access: 'player', body: z.object({ name: themeName.optional(), theme: themeLooks.optional() }) },
      ({ params, player, body }) => {
        const old = findOwn(player, params)
        // A given theme replaces the saved one as a whole, so looks it doesn't mention are lost. A
        // missing name or theme keeps the old value.
        return view(saved.put({ ...old, name: body.name ?? old.name, theme: changeTheme({}, body.theme ?? old.theme) }))
      },
    ),
    route('DELETE /api/users/:userId/profile/saved-themes/:themeId', { access: 'player' }, ({ params, player }) => {
      const gone = findOwn(player, params)
      saved.remove((each) => each === gone)
    }),
  ]
}

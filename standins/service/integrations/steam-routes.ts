/*
 * Serves the Steam part of a profile: the games and items a player can choose from, and the
 * showcase of those chosen. Almost everything starts in `open`, which checks the owner and yields
 * the known account with its parsed settings; changes go back through `save`. Loading an inventory
 * is only played: a request stores its time, and the other routes work out from the clock how far
 * it has come, so no timer or job runs.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { Refusal, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import { refuseForeign } from '../people/own.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import {
  COMMUNITY_APP,
  inventoryOf,
  ownedGames,
  showcaseView,
  steamSettings,
  type SteamSettings,
} from './steam-showcase.ts'

/** Loading a game's items takes this long, because Steam only sends one page after another. */
const FETCH_MS = 5000
/**
 * Limits both the showcase and the list of ids in an order. It also serves as the place of entries
 * which that list leaves out.
 */
const MAX_SHOWN = 100

/** Clients also send names and pictures, which are known here. */
const newEntry = z.discriminatedUnion('dataType', [
  z.looseObject({ dataType: z.literal('OWNED_GAME'), gameId: z.string() }),
  z.looseObject({ dataType: z.literal('INVENTORY_ITEM'), inventoryItemId: z.string() }),
])
const order = z.object({ steamProfileDataIds: z.array(z.string()).max(MAX_SHOWN) })

const BASE = '/api/users/:userId/integrations/steam/showcase'

/** The games and items that players show of their Steam accounts. Each change is stored at once. */
export function steamRoutes({ people, integrations, notifications, now }: Service): Route[] {
  // The owner is checked before anything about the account is read. Parsing fills in an empty
  // showcase and no fetch times, so routes needn't handle missing settings.
  function open(player: Player, { userId }: { userId: string }) {
    refuseForeign(player, userId)
    const account = player.integrations.steam
    if (!account) throw notFound('account')
    return { account, known: integrations.know(player, account), settings: steamSettings.parse(account.settings ?? {}) }
  }

  // Replaces the settings as a whole, so callers must spread the old ones into what they pass. The
  // account's other fields and the other platforms are kept.
  function save(player: Player, settings: SteamSettings) {
    const steam = player.integrations.steam
    if (!steam) throw notFound('account')
    people.change(player, { integrations: { ...player.integrations, steam: { ...steam, settings } } })
    notifications.signal(player.userId, 'USER_UPDATED')
  }

  // A game that was never requested counts as requested at Infinity, which makes the difference
  // -Infinity and the answer false. One requested at 10000 is fetched from 15000 on.
  const isFetched = ({ fetchedAt }: SteamSettings, appId: string) => now() - (fetchedAt[appId] ?? Infinity) >= FETCH_MS

  function openApp(player: Player, params: { userId: string; appId: string }) {
    const { known, settings } = open(player, params)
    // The community app is let through by its id, as it needn't be among the owned games.
    const isKnown = params.appId === COMMUNITY_APP || ownedGames(known).some(({ gameId }) => gameId === params.appId)
    if (!isKnown) throw notFound('game')
    return { settings, items: inventoryOf(known, params.appId) }
  }

  return [
    route(`GET ${BASE}/available/games`, { access: 'player' }, ({ params, player }) => {
      const { known, settings } = open(player, params)
      return ownedGames(known).map((game) => {
        // Until the items are loaded the count is 0, in step with the empty list that the
        // inventory route gives.
        const inventoryLoaded = isFetched(settings, game.gameId)
        return {
          ...game,
          inventoryLoaded,
          inventoryItemCount: inventoryLoaded ? inventoryOf(known, game.gameId).length : 0,
        }
      })
    }),
    route(`GET ${BASE}/available/inventory/:appId`, { access: 'player' }, ({ params, player }) => {
      const { settings, items } = openApp(player, params)
      return isFetched(settings, params.appId) ? items : []
    }),
    route(
      `POST ${BASE}/available/inventory/:appId/fetch`,
      { access: 'player', perMinute: 20 },
      ({ params, player }) => {
        // Opening the app first refuses unknown games, so no time is stored for them.
        const { settings } = openApp(player, params)
        // A repeated request overwrites the time, so the loading starts over and the items are
        // hidden until it ends.
        save(player, { ...settings, fetchedAt: { ...settings.fetchedAt, [params.appId]: now() } })
        return reply(202)
      },
    ),
    route(
      `GET ${BASE}/available/inventory/:appId/status`,
      { access: 'player' },
      ({ params: { appId, ...rest }, player }) => {
        const { settings, items } = openApp(player, { ...rest, appId })
        const startedAt = settings.fetchedAt[appId]
        if (startedAt === undefined) return { state: 'IDLE' as const, itemsFoundSoFar: 0, failureReason: null }
        // After 2000 ms the share is 0.4, so 2 of 6 items are reported. It reaches 1 at the same
        // moment as `isFetched` turns true, so a completed state means that the items can be read.
        const share = Math.min((now() - startedAt) / FETCH_MS, 1)
        return {
          state: share === 1 ? ('COMPLETED' as const) : ('IN_PROGRESS' as const),
          itemsFoundSoFar: Math.floor(items.length * share),
          failureReason: null,
        }
      },
    ),

    route(`GET ${BASE}`, { access: 'player' }, ({ params, player }) => {
      const { known, settings } = open(player, params)
      // Entries whose game or item can't be found are left out of the answer but stay stored.
      return settings.showcase.flatMap((entry) => showcaseView(known, entry) ?? [])
    }),
    route(`POST ${BASE}`, { access: 'player', body: newEntry }, ({ params, player, body }) => {
      const { known, settings } = open(player, params)
      const id = body.dataType === 'OWNED_GAME' ? body.gameId : body.inventoryItemId
      const shown = settings.showcase.find((entry) => entry.dataType === body.dataType && entry.id === id)
      // The request may be a repeated one, so an entry that is already shown isn't added again.
      const entry = shown ?? { steamProfileDataId: randomUUID(), dataType: body.dataType, id }
      // The view is made before anything is stored, so an entry without a game or item never gets
      // into the showcase.
      const view = showcaseView(known, entry)
      if (!view) throw notFound('game or item')
      if (!shown) {
        // Only new entries are counted against the limit, so a repeated request still succeeds
        // when the showcase is full.
        if (settings.showcase.length >= MAX_SHOWN) throw new Refusal(409, 'TOO_MANY', 'The showcase is full')
        save(player, { ...settings, showcase: [...settings.showcase, entry] })
      }
      return reply(201, view)
    }),
    route(`PATCH ${BASE}/order`, { access: 'player', body: order }, ({ params, player, body }) => {
      const { settings } = open(player, params)
      const placeOf = ({ steamProfileDataId: id }: SteamSettings['showcase'][number]) => {
        // Places run from 0 to 99, so an entry that isn't listed comes after all listed ones. With
        // a, b, c shown and the order [c, a], the places are 1, 100 and 0, which gives c, a, b.
        // The sort is stable, so unlisted entries keep their order among themselves.
        const place = body.steamProfileDataIds.indexOf(id)
        return place < 0 ? MAX_SHOWN : place
      }
      save(player, { ...settings, showcase: settings.showcase.toSorted((a, b) => placeOf(a) - placeOf(b)) })
    }),
    route(`DELETE ${BASE}/:entryId`, { access: 'player' }, ({ params, player }) => {
      const { settings } = open(player, params)
      // An unknown id removes nothing, and the request still succeeds.
      const showcase = settings.showcase.filter(({ steamProfileDataId }) => steamProfileDataId !== params.entryId)
      save(player, { ...settings, showcase })
    }),
  ]
}

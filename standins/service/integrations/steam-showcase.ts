/*
 * Makes up what a Steam account contains and joins it with what the player chose to show. Games
 * come from the catalogue and items from a fixed list, both picked and varied by the username, so
 * only ids are stored and details are looked up again for each view. That works only while the
 * same account and app give the same items each time. Ids that no longer lead anywhere are dropped
 * or give undefined.
 */
import { z } from 'zod'
import type { SteamEntry } from '../../../shared/service/integrations.ts'
import { chance, pickSome } from '../data/sample-random.ts'
import { games } from '../games/catalogue.ts'
import type { KnownAccount } from './records.ts'

/** Trading cards and the like don't belong to a single game, but to this one. */
export const COMMUNITY_APP = '753'

/**
 * Both fields have defaults, so parsing an empty object gives valid settings.
 */
export const steamSettings = z.object({
  showcase: z
    .array(
      z.object({
        steamProfileDataId: z.string(),
        dataType: z.enum(['OWNED_GAME', 'INVENTORY_ITEM']),
        /** The id of the game or the item. */
        id: z.string(),
      }),
    )
    .default([]),
  /** When the items of each game were requested. Loading them takes a while. */
  fetchedAt: z.record(z.string(), z.number()).default({}),
})
export type SteamSettings = z.infer<typeof steamSettings>

/**
 * Both values must be there, so the empty fallbacks in `ownedGames` only satisfy the types.
 */
const ownable = games.filter(({ picture, steamAppId }) => picture && steamAppId)

/**
 * The cube makes short playtimes far more common than long ones: a chance of 0.5 gives 0.125 *
 * 60000 + 12 = 7512 minutes. No game has less than 12.
 */
export const ownedGames = ({ username, picture }: KnownAccount) =>
  ownable.map((game) => {
    const header = picture(game.picture ?? '')
    return {
      gameId: game.steamAppId ?? '',
      gameName: game.name,
      gameIconUrl: header,
      gameLogoUrl: header,
      gameHeaderUrl: header,
      /** In minutes. */
      playtimeForever: Math.floor(chance(username, game.name) ** 3 * 60_000) + 12,
      storeUrl: game.storeLink,
    }
  })

/**
 * The picture's name also becomes part of the item's id, so it must be unique in the list.
 */
type Item = [name: string, picture: string, type: string, rarity: string, description: string]
const items: readonly Item[] = [
  ['Lantern of the Last Shift', 'item-lantern', 'Tool', 'Rare', 'Burns for exactly one more night.'],
  ['Harbour Anchor', 'item-anchor', 'Charm', 'Common', 'Heavier than the boat.'],
  ['Veteran’s Medal', 'item-medal', 'Badge', 'Exotic', 'For votes lost with dignity.'],
  ['Debt Crystal', 'item-gem', 'Material', 'Epic', 'The bank wants it back.'],
  ['Mask of the Quiet One', 'item-mask', 'Cosmetic', 'Legendary', 'Nobody heard where it came from.'],
  ['Drowned Bell', 'item-bell', 'Relic', 'Legendary', 'Rings by itself on Thursdays.'],
  ['Ashen Blade', 'item-sword', 'Weapon', 'Epic', 'Still warm.'],
  ['Night Driver’s Key', 'item-key', 'Key', 'Rare', 'Opens one car, and it isn’t yours.'],
]

/**
 * Outside the community app, a chance of 0.5 gives 4 items and one below 0.125 gives none.
 */
export function inventoryOf({ username, picture }: KnownAccount, appId: string) {
  // Some games have no items.
  const count = appId === COMMUNITY_APP ? 6 : Math.floor(chance(appId, 'items') * 8)
  return pickSome(items, count, username, appId).map(([name, icon, type, rarity, description]) => ({
    inventoryItemId: `${appId}-${icon}`,
    inventoryItemName: appId === COMMUNITY_APP ? `${name} (card)` : name,
    inventoryItemIconUrl: picture(icon),
    inventoryItemType: appId === COMMUNITY_APP ? 'Trading card' : type,
    inventoryItemRarity: rarity,
    inventoryItemDescription: description,
  }))
}

/**
 * The app's id is the part before the first hyphen: `753-item-bell` is looked for in the inventory
 * of 753. App ids therefore mustn't contain a hyphen.
 */
const findItem = (known: KnownAccount, id: string) =>
  inventoryOf(known, id.split('-')[0] ?? '').find(({ inventoryItemId }) => inventoryItemId === id)

/** An entry of the showcase with its game or item; undefined if that doesn't exist. */
export function showcaseView(known: KnownAccount, entry: SteamSettings['showcase'][number]): SteamEntry | undefined {
  const { id, dataType, steamProfileDataId } = entry
  if (dataType === 'INVENTORY_ITEM') {
    const item = findItem(known, id)
    return item && { steamProfileDataId, dataType, ...item }
  }
  const game = ownedGames(known).find(({ gameId }) => gameId === id)
  return game && { steamProfileDataId, dataType, ...game }
}

/**
 * Splits the showcase by type; each list keeps the order the player chose.
 */
export const showcased = (known: KnownAccount, showcase: SteamSettings['showcase']) => ({
  ownedGames: showcase
    .filter(({ dataType }) => dataType === 'OWNED_GAME')
    .flatMap(({ id }) => ownedGames(known).find(({ gameId }) => gameId === id) ?? []),
  inventoryItems: showcase
    .filter(({ dataType }) => dataType === 'INVENTORY_ITEM')
    .flatMap(({ id }) => findItem(known, id) ?? []),
})

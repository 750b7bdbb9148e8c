import { api, authJsonConfig, path } from '../../../../core/service/http.ts'
import { unlessGone } from '../../../../core/service/quiet.ts'

export interface OwnedGame {
  readonly gameId: string
  readonly gameName: string
  readonly gameIconUrl?: string | null
  readonly gameLogoUrl?: string | null
  readonly gameHeaderUrl?: string | null
  /** Minutes. */
  readonly playtimeForever: number
  readonly inventoryLoaded?: boolean
  readonly inventoryItemCount?: number
}

export interface InventoryItem {
  readonly inventoryItemId: string
  readonly inventoryItemName: string
  readonly inventoryItemDescription?: string | null
  readonly inventoryItemIconUrl: string
  readonly inventoryItemType?: string | null
  readonly inventoryItemRarity?: string | null
}

export type ShowcaseItem = { readonly steamProfileDataId: string } & (
  | ({ readonly dataType: 'OWNED_GAME' } & Pick<OwnedGame, 'gameId'>)
  | ({ readonly dataType: 'INVENTORY_ITEM' } & Pick<InventoryItem, 'inventoryItemId'>)
)

export interface InventoryStatus {
  readonly state: 'IDLE' | 'IN_PROGRESS' | 'COMPLETED' | 'FAILED'
  readonly itemsFoundSoFar?: number
  readonly failureReason?: 'PRIVATE_INVENTORY' | 'RATE_LIMITED' | 'STEAM_UNAVAILABLE' | null
}

const showcaseOf = (userId: string) => path`/api/users/${userId}/integrations/steam/showcase`
const inventoryOf = (userId: string, appId: string) => `${showcaseOf(userId)}${path`/available/inventory/${appId}`}`

/** What a profile shows of its player's Steam account. Every call fails with what the service said. */
export const steamShowcaseApi = {
  getGames: (userId: string) =>
    api.get<readonly OwnedGame[]>(`${showcaseOf(userId)}/available/games`, authJsonConfig()),
  /** The service gathers an inventory by itself; `getStatus` tells how far it is. */
  gatherInventory: (userId: string, appId: string) =>
    api.post(`${inventoryOf(userId, appId)}/fetch`, undefined, authJsonConfig()),
  getStatus: (userId: string, appId: string) =>
    api.get<InventoryStatus>(`${inventoryOf(userId, appId)}/status`, authJsonConfig()),
  getInventory: (userId: string, appId: string) =>
    api.get<readonly InventoryItem[]>(inventoryOf(userId, appId), authJsonConfig()),
  getShowcase: (userId: string) => api.get<readonly ShowcaseItem[]>(showcaseOf(userId), authJsonConfig()),
  add: (userId: string, item: object) => api.post<ShowcaseItem>(showcaseOf(userId), item, authJsonConfig()),
  remove: (userId: string, id: string) =>
    unlessGone(api.delete(`${showcaseOf(userId)}${path`/${id}`}`, authJsonConfig())),
}

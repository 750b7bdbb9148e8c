/*
 * Keeps a reactive record for each app id and takes it from a gather request, through a status
 * check every three seconds, to the finished list of items. `open` runs this path and resolves
 * when it ends; a count passed to `note` lets it go straight to reading. A failed start, load or
 * read is reported to `onFailure`, and `open` then gives false. Disposing of the surrounding scope
 * ends the polling.
 */
import { onScopeDispose, reactive } from 'vue'
import type { OwnedSteamItem, SteamInventoryStatus } from '../../../../domain/profiles/integration-data.ts'
import { steamShowcaseApi } from './steam-showcase-api.ts'

const POLL_MS = 3000

export interface Inventory {
  state: 'unknown' | 'gathering' | 'loaded' | 'empty'
  /** The number of items found so far, while the inventory is being loaded. */
  found: number
  /**
   * Missing until a read succeeds, so a `loaded` state set by `note` can come without items.
   */
  items?: readonly OwnedSteamItem[]
}

type Failure = NonNullable<SteamInventoryStatus['failureReason']>

/** The inventories of a player's Steam games. The service loads each one from Steam at the first request. */
export function useSteamInventories(
  userId: string,
  onFailure: (reason: Failure | 'start', error?: unknown) => unknown,
) {
  const inventories = reactive(new Map<string, Inventory>())
  const timers = new Set<ReturnType<typeof setTimeout>>()
  let isGone = false
  onScopeDispose(() => {
    isGone = true
    timers.forEach(clearTimeout)
  })

  function inventoryOf(appId: string): Inventory {
    const known = inventories.get(appId)
    if (known) return known
    inventories.set(appId, { state: 'unknown', found: 0 })
    // Looks it up again to return the map's reactive proxy. Changes to the plain object above
    // would not update the view.
    return inventoryOf(appId)
  }

  async function read(appId: string) {
    const items = await steamShowcaseApi.getInventory(userId, appId)
    Object.assign(inventoryOf(appId), { items, state: items.length > 0 ? 'loaded' : 'empty' })
  }

  async function follow(appId: string): Promise<void> {
    const inventory = inventoryOf(appId)
    await new Promise<void>((done) => {
      const timer = setTimeout(() => {
        timers.delete(timer)
        done()
      }, POLL_MS)
      timers.add(timer)
    })
    // Disposal during a status request finds no timer of this inventory to clear, and the next one
    // still starts. This stops the loop when that timer fires.
    if (isGone) return
    const status = await steamShowcaseApi.getStatus(userId, appId).catch(() => undefined)
    if (status?.state === 'COMPLETED') return read(appId)
    if (status?.state === 'FAILED') {
      inventory.state = 'unknown'
      return void onFailure(status.failureReason ?? 'STEAM_UNAVAILABLE')
    }
    // A failed status request leaves `status` undefined: the last count stays and polling goes on.
    inventory.found = status?.itemsFoundSoFar ?? inventory.found
    return follow(appId)
  }

  async function gather(appId: string) {
    const inventory = inventoryOf(appId)
    Object.assign(inventory, { state: 'gathering', found: 0 })
    try {
      await steamShowcaseApi.gatherInventory(userId, appId)
    } catch (error) {
      inventory.state = 'unknown'
      return void onFailure('start', error)
    }
    await follow(appId).catch(() => {
      inventory.state = 'unknown'
      onFailure('STEAM_UNAVAILABLE')
    })
  }

  return {
    inventoryOf,
    /** Notes the number of items, which the list of games contains. */
    note(appId: string, count: number) {
      inventoryOf(appId).state = count > 0 ? 'loaded' : 'empty'
    },
    /** Returns whether there are items. */
    async open(appId: string): Promise<boolean> {
      const inventory = inventoryOf(appId)
      if (inventory.items?.length) return true
      // A second call while gathering must not start another load.
      if (inventory.state === 'gathering' || inventory.state === 'empty') return false
      if (inventory.state === 'loaded') {
        try {
          await read(appId)
        } catch {
          onFailure('STEAM_UNAVAILABLE')
          return false
        }
        if (inventory.items?.length) return true
      }
      // Also reached if `note` promised items but the read found none.
      await gather(appId)
      return Boolean(inventory.items?.length)
    },
  }
}

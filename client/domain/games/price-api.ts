import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { failureText, httpStatusOf, isTimedOut, longTimeoutApi } from '../../core/service/http.ts'
import { orNull } from '../../core/service/quiet.ts'
import { createSpacedQueue } from '../../core/service/spaced-queue.ts'

export interface PriceRequest {
  /** The caller's own; the answer stands under it. */
  readonly key: string
  readonly title: string
  /** In whole units of its currency. */
  readonly originalPrice?: number
  readonly steamAppId?: string
}

export interface PriceDeal {
  readonly url: string
  readonly gameTitle: string
  readonly price: number
  readonly currency: string
  readonly regularPrice: number | null
  /** In percent. */
  readonly cut: number | null
  readonly historicalLow: boolean
  readonly expiry: string | null
  readonly shopId: number | null
  readonly shopName: string | null
}

/** Several games for one price. */
export interface GameBundle {
  readonly url: string
  readonly title: string
  readonly pageName?: string | null
  readonly price: number | null
  readonly currency: string | null
  readonly expiry: string | null
}

export type PriceDeals = Readonly<Record<string, readonly PriceDeal[]>>

const BATCH_SIZE = 200
const GAP_MS = 400
const ATTEMPTS = 3

const spaced = createSpacedQueue(GAP_MS)
/** All screens share one allowance: requests start a little apart, but don't wait for each other's answer. */
const nextTurn = () => spaced(async () => {})

/** The service may do better in a moment. */
const isWorthAnother = (error: unknown) => !isTimedOut(error) && (httpStatusOf(error) ?? 500) >= 500

async function askForPrices(games: readonly PriceRequest[], attempt = 1): Promise<PriceDeals> {
  await nextTurn()
  try {
    return await longTimeoutApi.post('/api/price/batch', { games })
  } catch (error) {
    if (attempt === ATTEMPTS || !isWorthAnother(error)) throw error
    return askForPrices(games, attempt + 1)
  }
}

const underWay = createSharedTasks<PriceDeals>()

/** Screens that ask for the same games at the same time share one request. */
const sharedPrices = (games: readonly PriceRequest[]) =>
  underWay.share(JSON.stringify(games), () => askForPrices(games))

/** What shops ask for games today. */
export const useGamePriceApi = () => ({
  /** Fails only when no part of the list got an answer. */
  async getGamePriceDealsBatch(games: readonly PriceRequest[]): Promise<PriceDeals> {
    const answers: PriceDeals[] = []
    let failure: unknown
    for (let start = 0; start < games.length; start += BATCH_SIZE) {
      try {
        answers.push(await sharedPrices(games.slice(start, start + BATCH_SIZE)))
      } catch (error) {
        failure = error
      }
    }
    if (failure && answers.length === 0) {
      console.error('Error fetching batch price data:', failureText(failure))
      throw failure
    }
    return Object.assign({}, ...answers)
  },

  async getGameBundles(title: string, steamAppId?: string): Promise<readonly GameBundle[]> {
    const asked = { title, ...(steamAppId && { steamAppId }) }
    const bundles = longTimeoutApi.post<readonly GameBundle[]>('/api/price/bundles', asked)
    return (await orNull(bundles, 'Error fetching bundle data:')) ?? []
  },
})

import type { GameBundle, PriceDeal, PriceRequest } from '../../../shared/service/games.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { ask } from '../../core/service/ask.ts'
import { failureText, httpStatusOf, isTimedOut, LONG_TIMEOUT_MS } from '../../core/service/http.ts'
import { quietly } from '../../core/service/quiet.ts'
import { createSpacedQueue } from '../../core/service/spaced-queue.ts'

export type { GameBundle, PriceDeal, PriceRequest } from '../../../shared/service/games.ts'

export type PriceDeals = Readonly<Record<string, readonly PriceDeal[]>>

const BATCH_SIZE = 200
const GAP_MS = 400
const ATTEMPTS = 3
/** Shops are asked only now, and everyone may know what they ask. */
const PATIENT = { timeoutMs: LONG_TIMEOUT_MS, asGuest: true } as const

const spaced = createSpacedQueue(GAP_MS)
/**
 * The service limits the number of requests. They start with a pause in between, without waiting for each other's
 * answer.
 */
const nextTurn = () => spaced(async () => {})

/** The service may do better in a moment. */
const isWorthAnother = (error: unknown) => !isTimedOut(error) && (httpStatusOf(error) ?? 500) >= 500

async function askForPrices(games: readonly PriceRequest[], attempt = 1): Promise<PriceDeals> {
  await nextTurn()
  try {
    return await ask('POST /api/price/batch', { body: { games } }, { ...PATIENT, needs: {} })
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

  /** None when that can't be found out. */
  getGameBundles: (title: string, steamAppId?: number) =>
    quietly(
      ask(
        'POST /api/price/bundles',
        { body: { title, ...(steamAppId && { steamAppId }) } },
        { ...PATIENT, needs: [{ url: '', title: '' }] },
      ),
      'Error fetching bundle data:',
      (): readonly GameBundle[] => [],
    ),
})

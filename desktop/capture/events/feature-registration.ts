/*
 * Asks the event package to deliver a game's features, and repeats the request while the package
 * refuses or does not know the game yet. The list comes from the package itself or, failing that,
 * from the catalogue. Cancelling is cooperative: createFeaturePolls hands out a flag that the
 * retry loop reads between its steps. The outcome is returned as a value, so callers need not
 * catch a refusal.
 */
import { featuresOf } from '../../../shared/game-events/catalogue.ts'
import { messageOf } from '../../../shared/message-of.ts'
import type { GameEventPackage } from '../../platform/game-platform.ts'
import { isWithheldScope } from './redaction.ts'

const MAX_ATTEMPTS = 5
const RETRY_MS = 2_000

export type FeatureOutcome = { failedAttempts: number } & (
  | { status: 'registered'; features: readonly string[] }
  | { status: 'nothing-to-require' | 'cancelled' }
  | { status: 'failed'; error: string }
)

export type FeaturePackage = Pick<GameEventPackage, 'getFeatures' | 'setRequiredFeatures'>

interface FeatureRequest {
  gameId: number
  isCancelled: () => boolean
  wait: (ms: number) => Promise<unknown>
  log?: (message: string) => void
  warn?: (message: string, error: unknown) => void
}

/**
 * What the package offers wins, less the withheld names. A failed call or an empty remainder falls
 * back on the catalogue: an offer of just 'party' leaves nothing, so the catalogue's list is used.
 */
async function chooseFeatures(gep: FeaturePackage, { gameId, warn = console.warn }: FeatureRequest) {
  try {
    const offered: unknown = await gep.getFeatures(gameId)
    const wanted = Array.isArray(offered)
      ? offered.filter((name): name is string => typeof name === 'string' && !isWithheldScope(name))
      : []
    if (wanted.length > 0) return wanted
  } catch (error) {
    warn(`[gep] getFeatures failed for game ${gameId}`, error)
  }
  return featuresOf(String(gameId)) ?? []
}

/** Tells the platform which of a game's events to deliver. Never rejects. */
export async function requireGepFeatures(gep: FeaturePackage, request: FeatureRequest): Promise<FeatureOutcome> {
  const { gameId, isCancelled, wait, log = console.log, warn = console.warn } = request
  const isKnown = featuresOf(String(gameId)) !== undefined
  let failedAttempts = 0
  for (let attempt = 1; !isCancelled(); attempt += 1) {
    const features = await chooseFeatures(gep, request)
    // The game may have ended while the list was fetched; without this second look its features
    // would still be required.
    if (isCancelled()) break
    if (features.length === 0) {
      if (isKnown) log(`[gep] no known features for game ${gameId} — nothing to require`)
      else log(`[gep] game ${gameId} is not in the coverage audit and GEP reported no features (attempt ${attempt})`)
      // A catalogued game without features is settled at once. An unknown one may still be loading
      // its list, so it is asked five times, with four waits of 2,000 ms between.
      if (isKnown || attempt === MAX_ATTEMPTS) return { status: 'nothing-to-require', failedAttempts }
    } else {
      try {
        await gep.setRequiredFeatures(gameId, features)
        log(`[gep] required ${features.length} feature(s) for game ${gameId}: ${features.join(', ')}`)
        return { status: 'registered', features, failedAttempts }
      } catch (error) {
        failedAttempts += 1
        warn(`[gep] setRequiredFeatures failed (attempt ${attempt})`, error)
        if (attempt === MAX_ATTEMPTS) return { status: 'failed', error: messageOf(error), failedAttempts }
      }
    }
    await wait(RETRY_MS)
  }
  return { status: 'cancelled', failedAttempts }
}

/** Runs the request and hands its outcome on. True when the events will come. */
export async function registerGepFeatures(
  gep: FeaturePackage,
  { report, ...request }: FeatureRequest & { report: (outcome: FeatureOutcome) => void },
): Promise<boolean> {
  const outcome = await requireGepFeatures(gep, request)
  report(outcome)
  return outcome.status === 'registered'
}

/** At most one running request a game; a new one ends the one before. */
export function createFeaturePolls() {
  const polls = new Map<number, { cancelled: boolean }>()

  function end(gameId: number) {
    const poll = polls.get(gameId)
    if (poll) poll.cancelled = true
    polls.delete(gameId)
  }

  return {
    start(gameId: number) {
      end(gameId)
      const poll = { cancelled: false }
      polls.set(gameId, poll)
      return {
        isCancelled: () => poll.cancelled,
        finish() {
          // A replaced request finishes late, when the entry already belongs to its successor.
          // Comparing the objects keeps it from removing that one.
          if (polls.get(gameId) === poll) polls.delete(gameId)
        },
      }
    },
    end,
    endAll() {
      for (const gameId of polls.keys()) end(gameId)
    },
    activeCount: () => polls.size,
  }
}

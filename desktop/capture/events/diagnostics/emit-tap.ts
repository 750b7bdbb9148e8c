/*
 * Puts a logging function in place of the package's `emit` and also wraps the host's listeners, as
 * a second source. Whichever sees an event writes it to the same event log: the tapped `emit`
 * comes first and sets `seesEmits`, after which the wrappers stop writing events and only count
 * deliveries and game exits. The calls that register features are logged separately, by a thin
 * wrapper around the package.
 */
import { normaliseKey } from '../../../../shared/game-events/keys.ts'
import type { GameEventPackage } from '../../../platform/game-platform.ts'
import type { FeaturePackage } from '../feature-registration.ts'
import { parseArrival } from '../payload.ts'
import { isUpdate, type GepEventLogWriter } from './event-log.ts'

type Listener<Details extends unknown[]> = (...details: Details) => void

export interface GepTap {
  /** Wraps a listener of the host, so that the log can tell what reached it. */
  listen<Details extends unknown[]>(event: string, listener: Listener<Details>): Listener<Details>
  untap(): void
}

/**
 * An emitter sends these about its own listeners. They must not set `seesEmits`, because they
 * don't show that game events pass through the tap.
 */
const OWN_EVENTS: ReadonlySet<string> = new Set(['newListener', 'removeListener'])

/** Logs what the package sends before any listener sees it, if the package lets its `emit` be replaced. */
export function tapGepEmit(gep: GameEventPackage, log: GepEventLogWriter): GepTap {
  const original = gep.emit
  const hadOwn = Object.hasOwn(gep, 'emit')
  let seesEmits = false
  let saidUntapped = false

  /** At both ends of a match, what the game tells about it by then. */
  async function snapshotMatch(event: string, [, gameId, payload]: readonly unknown[]) {
    if (event !== 'new-game-event' || typeof gameId !== 'number' || !gep.getInfo) return
    const key = normaliseKey(parseArrival(event, payload)?.key ?? '')
    if (key !== 'matchstart' && key !== 'matchend') return
    try {
      // The callers don't await this, so delivery to the listeners doesn't wait for the answer. A
      // failed request becomes a log line instead of an unhandled rejection.
      log.call('getInfo', String(gameId), undefined, { ok: true, result: await gep.getInfo(gameId) })
    } catch (error) {
      log.call('getInfo', String(gameId), undefined, { ok: false, error })
    }
  }

  const tapped: GameEventPackage['emit'] = (event, ...details) => {
    const name = String(event)
    if (!OWN_EVENTS.has(name)) {
      seesEmits = true
      log.emitted(name, details)
      void snapshotMatch(name, details)
    }
    return original.call(gep, event, ...details)
  }

  function untap() {
    // If something else has replaced `emit` since, it stays, because restoring the original would
    // cut that replacement out.
    if (gep.emit !== tapped) return
    // An `emit` that was inherited is uncovered again by deleting the tapped one; assigning it
    // would leave an own property that wasn't there before.
    if (hadOwn) gep.emit = original
    else Reflect.deleteProperty(gep, 'emit')
  }

  // `Reflect.set` answers false for a read-only property, where an assignment would throw. Reading
  // `emit` back also catches a setter that ignores the new value.
  const stuck = typeof original === 'function' && Reflect.set(gep, 'emit', tapped) && gep.emit === tapped
  if (!stuck) log.note("the package's emit could not be tapped; lines below are what Kestova's listeners received")

  function noteHeard(event: string, details: readonly unknown[]) {
    // The tapped `emit` has already logged this event before delivering it, so logging it here
    // would write it twice.
    if (seesEmits) return
    if (stuck && !saidUntapped)
      log.note("the package delivered around its tapped emit; lines below are what Kestova's listeners received")
    saidUntapped = true
    log.heard(event, details)
    void snapshotMatch(event, details)
  }

  return {
    listen:
      (event, listener) =>
      (...details) => {
        const gameId: unknown = details[1]
        noteHeard(event, details)
        // Counted before the listener runs, so an update whose listener throws still counts as
        // received.
        if (isUpdate(event) && typeof gameId === 'number') log.received(String(gameId))
        try {
          listener(...details)
        } finally {
          // Comes after the listener and even if it throws, so the summary of the game is written
          // in either case.
          if (event === 'game-exit') log.gameExit(String(gameId))
        }
      },
    untap,
  }
}

/** The same package, with its requests for features logged. */
export function loggedGepCalls(gep: FeaturePackage, log: GepEventLogWriter): FeaturePackage {
  async function logged<Result>(name: string, gameId: number, argument: unknown, call: () => Promise<Result>) {
    try {
      const result = await call()
      log.call(name, String(gameId), argument, { ok: true, result })
      return result
    } catch (error) {
      log.call(name, String(gameId), argument, { ok: false, error })
      // Logging must not change the result: the caller still gets the rejection.
      throw error
    }
  }
  return {
    getFeatures: (gameId) => logged('getFeatures', gameId, undefined, async () => gep.getFeatures(gameId)),
    setRequiredFeatures: (gameId, features) =>
      logged('setRequiredFeatures', gameId, features, async () => {
        await gep.setRequiredFeatures(gameId, features)
      }),
  }
}

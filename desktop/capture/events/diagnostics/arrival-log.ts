/*
 * Turns arrivals from the game events package into console lines, with values redacted before they
 * are printed. The catalogue's policy for a key decides whether it is logged each time or once;
 * `seen` remembers what was logged once, for all games together, until `gameEnded` empties it.
 */
import { loggedKeysOf } from '../../../../shared/game-events/catalogue.ts'
import { normalisePath } from '../../../../shared/game-events/keys.ts'
import type { Arrival, Channel } from '../payload.ts'
import { isWithheldScope, logText, redact, redactArrival } from '../redaction.ts'

/** Logs events that decide a match every time, and all others once per game. */
export function createArrivalLog() {
  const seen = new Set<string>()

  // Takes the line as a function, so a repeat costs no redaction or formatting.
  function logOnce(name: string, line: () => string) {
    if (seen.has(name)) return
    seen.add(name)
    console.log(line())
  }

  return {
    readable(channel: Channel, owGameId: string, arrival: Arrival) {
      const { scope, key } = arrival
      const kind = channel === 'new-game-event' ? 'event' : 'info'
      const name = `${kind} ${scope}/${key}`
      const line = () => `[gep] ${name} = ${logText(redactArrival(arrival))}`
      const policy = loggedKeysOf(owGameId).get(normalisePath(`${scope}/${key}`))
      // What players write to each other stays out of the log.
      if (isWithheldScope(scope)) logOnce(scope, () => `[gep] ${kind} ${scope}`)
      else if (policy === 'occurrence') console.log(`[gep] ${name}`)
      else if (policy === 'value') console.log(line())
      else logOnce(name, line)
    },
    unreadable(channel: Channel, details: readonly unknown[]) {
      // Names only the channel and the argument count, so another odd call of the same length
      // isn't logged again before a game ends.
      const shape = `${channel}: unexpected arg shape (len=${details.length})`
      logOnce(shape, () => `[gep] ${shape}: ${logText(redact(details))}`)
    },
    gameEnded: () => seen.clear(),
  }
}

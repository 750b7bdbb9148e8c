import { shallowRef } from 'vue'
import { replaysOneTimePrompts } from '../one-time-prompts.ts'
import { readStored, writeStored } from '../stored-values.ts'

const KEY = 'kestova.greetedAt'
/** After this time, a new visit begins, even if the page was reloaded in between. */
const VISIT_MS = 30 * 60_000

let greetedAt = Number(readStored(KEY) ?? 0)
const isOver = () => Math.abs(Date.now() - greetedAt) >= VISIT_MS

/** What has come up unasked on this visit: one such greeting is enough. */
export const visitsGreeting = shallowRef<unknown>(isOver() || replaysOneTimePrompts() ? undefined : KEY)

export function noteGreeting(greeting: unknown) {
  visitsGreeting.value = greeting
  greetedAt = Date.now()
  writeStored(KEY, `${greetedAt}`)
}

/**
 * To be called when something new is opened: only then may a new visit begin, so that no greeting interrupts the
 * player.
 */
export function endOldVisit() {
  if (isOver()) visitsGreeting.value = undefined
}

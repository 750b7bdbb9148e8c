import { shallowRef } from 'vue'
import { replaysOneTimePrompts } from '../one-time-prompts.ts'
import { readStored, writeStored } from '../stored-values.ts'

const KEY = 'kestova.greetedAt'
/** So long after a greeting, the player is on another visit, whatever has been loaded anew meanwhile. */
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

/** Asked when something new is opened, so that nothing comes up over what the player is in the middle of. */
export function endOldVisit() {
  if (isOver()) visitsGreeting.value = undefined
}

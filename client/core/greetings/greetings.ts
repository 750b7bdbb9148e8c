import { useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, shallowReactive, shallowRef, watchPostEffect, type ComputedRef } from 'vue'
import { useDesktopIntro } from './desktop-intro.ts'

/**
 * What comes up unasked, in the order in which it gets its turn. The desktop intro goes before them all, and so does an
 * errand: what the player came to the page for, such as posting a clip.
 */
const ORDER = ['errand', 'update-log', 'session-review', 'first-question', 'tour', 'cloud-question'] as const
type Name = (typeof ORDER)[number]

/** These belong to what the player has just done; of all others, one a visit is enough. */
const ALWAYS_WELCOME: ReadonlySet<Name> = new Set(['errand', 'session-review'])
/** So long after a greeting, the player is on another visit. */
const VISIT_MS = 30 * 60_000

interface Greeting {
  place: number
  isWaiting: () => boolean
}

const greetings = shallowReactive(new Set<Greeting>())
/** The one that this visit has had. */
const last = shallowRef<Greeting>()
const visit = useTimeoutFn(() => (last.value = undefined), VISIT_MS, { immediate: false })

/**
 * Whether it is this greeting's turn: it has something to show, and none before it has. One that may still turn out to
 * have nothing also keeps its turn, but only what `isThere` counts as the visit's greeting.
 */
export function useGreeting(
  name: Name,
  isWaiting: () => boolean,
  isThere: () => boolean = isWaiting,
): ComputedRef<boolean> {
  const { open: isIntroOpen } = useDesktopIntro()
  const greeting = { place: ORDER.indexOf(name), isWaiting }
  greetings.add(greeting)
  onScopeDispose(() => greetings.delete(greeting))

  const isBefore = (other: Greeting) => other.place < greeting.place && other.isWaiting()
  const isTooMuch = () => !ALWAYS_WELCOME.has(name) && last.value !== undefined && last.value !== greeting
  const isItsTurn = computed(() => isWaiting() && !isTooMuch() && !isIntroOpen.value && ![...greetings].some(isBefore))
  // Once all that starts together has taken its place.
  watchPostEffect(() => {
    if (!isItsTurn.value || !isThere() || ALWAYS_WELCOME.has(name)) return
    last.value = greeting
    visit.start()
  })
  return isItsTurn
}

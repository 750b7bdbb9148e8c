import { computed, onScopeDispose, shallowReactive, type ComputedRef } from 'vue'
import { useDesktopIntro } from './desktop-intro.ts'

/**
 * What comes up unasked, in the order in which it gets its turn. The desktop intro goes before them all, and so does an
 * errand: what the player came to the page for, such as posting a clip.
 */
const ORDER = ['errand', 'update-log', 'session-review', 'first-question', 'tour', 'cloud-question'] as const

const greetings = shallowReactive(new Set<{ place: number; isWaiting: () => boolean }>())

/** Whether it is this greeting's turn: it has something to show, and none before it has. */
export function useGreeting(name: (typeof ORDER)[number], isWaiting: () => boolean): ComputedRef<boolean> {
  const { open: isIntroOpen } = useDesktopIntro()
  const greeting = { place: ORDER.indexOf(name), isWaiting }
  greetings.add(greeting)
  onScopeDispose(() => greetings.delete(greeting))

  const isBefore = (other: typeof greeting) => other.place < greeting.place && other.isWaiting()
  return computed(() => isWaiting() && !isIntroOpen.value && ![...greetings].some(isBefore))
}

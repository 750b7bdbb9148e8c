import { computed, onScopeDispose, ref, shallowReactive, watchPostEffect, type ComputedRef } from 'vue'
import { useDesktopIntro } from './desktop-intro.ts'
import { useTyping } from './typing.ts'
import { endOldVisit, noteGreeting, visitsGreeting } from './visit.ts'

/**
 * "Greetings" are dialogs that open by themselves, in order of importance. The desktop intro comes before all of them.
 * An "errand" is what the player came to the page for, such as posting a clip.
 */
const ORDER = ['errand', 'update-log', 'session-review', 'first-question', 'tour', 'cloud-question'] as const
type Name = (typeof ORDER)[number]

/** These belong to what the player has just done; of all others, one a visit is enough. */
const ALWAYS_WELCOME: ReadonlySet<Name> = new Set(['errand', 'session-review'])

interface Greeting {
  readonly name: Name
  readonly isWaiting: () => boolean
}

const greetings = shallowReactive(new Set<Greeting>())
function isTooMuch(greeting: Greeting) {
  const { value: before } = visitsGreeting
  const isItself = before === greeting || before === greeting.name
  return before !== undefined && !isItself && !ALWAYS_WELCOME.has(greeting.name)
}
const wantsTurn = (greeting: Greeting) => greeting.isWaiting() && !isTooMuch(greeting)

/**
 * Whether it is this greeting's turn: it has something to show, and no more important one has. `isWaiting` holds its
 * place while it isn't certain yet whether it has anything; only with `isThere` does it count as the visit's greeting.
 */
export function useGreeting(
  name: Name,
  isWaiting: () => boolean,
  isThere: () => boolean = isWaiting,
): ComputedRef<boolean> {
  const { open: isIntroOpen } = useDesktopIntro()
  const greeting = { name, isWaiting }
  endOldVisit()
  greetings.add(greeting)
  onScopeDispose(() => {
    greetings.delete(greeting)
    // What was interrupted goes on when it is opened anew.
    if (visitsGreeting.value === greeting && isWaiting()) visitsGreeting.value = name
  })

  const isBefore = (other: Greeting) => ORDER.indexOf(other.name) < ORDER.indexOf(name) && wantsTurn(other)
  /**
   * A greeting doesn't open while the player is typing. Once it is open, typing is ignored, as it may have fields of
   * its own.
   */
  const hasBegun = ref(false)
  const isTyping = useTyping()
  const isFree = () => !isIntroOpen.value && (hasBegun.value || !isTyping.value)
  const isItsTurn = computed(() => wantsTurn(greeting) && isFree() && ![...greetings].some(isBefore))
  // Runs after all greetings that start at the same time have been added.
  watchPostEffect(() => {
    hasBegun.value = isItsTurn.value && isThere()
    if (hasBegun.value && !ALWAYS_WELCOME.has(name)) noteGreeting(greeting)
  })
  return isItsTurn
}

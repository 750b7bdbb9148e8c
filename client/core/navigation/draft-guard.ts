import { useEventListener } from '@vueuse/core'
import { computed, inject, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { matchedRouteKey, useRouter, type RouteLocationNormalized } from 'vue-router'
import { isPhone } from '../build.ts'
import { canShowSettings } from './route-meta.ts'

interface DraftGuardOptions {
  /** Something would be lost now. */
  isDirty(): boolean
  /** Puts back what is stored, once the player gives the draft up. Editors that go with their draft need none. */
  discard?(): void
  /** For a text that `useBegun` keeps: forgets it, once the player gives it up. The end of the session takes nothing. */
  forget?(): void
  /** The save that is under way: only what it leaves unsaved is asked about. */
  saving?(): Promise<unknown> | undefined
  /** Another address of the same page, at which the draft stays. */
  staysAt?(to: RouteLocationNormalized): boolean
  /** The question has no words of its own, so it is asked once for all such drafts that go together. */
  isPlain?: boolean
}

type Leave = () => unknown
export type DraftGuard = ReturnType<typeof useDraftGuard>

interface OpenEditor {
  readonly isPlain: boolean
  /** It goes with its page. */
  readonly isOnPage: boolean
  /** The text is there again after the next sign-in. */
  readonly isKept: boolean
  leave(go: Leave): unknown
  mustWait(): boolean
  /** Its player has to be asked now. */
  isAtRisk(): boolean
  /** It may go without a question. */
  letGo(): void
  giveUp(): void
  resume(): void
}

/** Of all open editors, the newest last. */
const guards = new Set<OpenEditor>()

/** What hears that the player keeps a draft, and so doesn't leave. */
let onStay: Leave | undefined

/**
 * For a sign-out or the end of the program: asks each open editor in turn, and calls `go` once no draft can be lost any
 * more, or `stay` if the player keeps one.
 */
export function leaveDrafts(go: Leave, stay?: Leave) {
  onStay = stay
  const leave = () => {
    onStay = undefined
    return go()
  }
  return [...guards].reduce<Leave>((next, guard) => () => guard.leave(next), leave)()
}

/** The same for a new sign-in after the session has ended, for which nobody has to give up a text that is kept. */
export function leaveToSignIn(go: Leave) {
  for (const guard of guards) if (guard.isKept) guard.letGo()
  return leaveDrafts(go)
}

const loose = new Set<() => boolean>()
/**
 * For texts without an editor of their own, such as comments. They are kept anyway, but nothing should interrupt their
 * writer.
 */
export function useUnsaved(isUnsaved: () => boolean) {
  loose.add(isUnsaved)
  onScopeDispose(() => loose.delete(isUnsaved))
}

/** The player is asked before this page may go. */
export const mustAsk = () => [...guards].some((guard) => guard.mustWait())

/** Something would be lost if the player signed in anew. */
export const mustCopy = () => [...guards].some((guard) => !guard.isKept && guard.mustWait())

/** Something is being written on this page. */
export const hasUnsaved = () => mustAsk() || [...loose].some((isUnsaved) => isUnsaved())

const pageOf = ({ name, params }: RouteLocationNormalized) => JSON.stringify([name, params]).toLowerCase()

/** Another query, or the settings on top, leave the page as it is. */
const leavesPage = (to: RouteLocationNormalized, from: RouteLocationNormalized) =>
  pageOf(to) !== pageOf(from) && !(to.meta.opensSettings && canShowSettings(from))

const placeInHistory = () => Number((history.state as { position?: unknown } | null)?.position ?? 0)

/** Refuses every way to another page at once, so that the address stays; `leave` goes there by the same way later. */
function guardPage(mustWait: (to: RouteLocationNormalized) => boolean, leave: (go: Leave) => void) {
  const router = useRouter()
  let place = placeInHistory()
  const stopCounting = router.afterEach((_to, _from, failure) => {
    if (!failure) place = placeInHistory()
  })
  const stopGuarding = router.beforeEach((to, from) => {
    if (!leavesPage(to, from) || !mustWait(to)) return true
    // When the player goes back or forward, the browser has taken that step before anyone is asked.
    const steps = placeInHistory() - place
    const ask = () => leave(() => (steps === 0 ? router.push(to.fullPath) : router.go(steps)))
    // The router must undo such a step first, because the question may add an entry to the history.
    if (steps === 0) ask()
    else window.addEventListener('popstate', ask, { once: true })
    return false
  })
  onScopeDispose(() => {
    stopCounting()
    stopGuarding()
  })
}

/**
 * Asks once before a draft is lost, whatever would drop it: the editor's own ways out, which go through `leave`, and
 * for an editor inside a page every way to another page, too. `DraftQuestion` shows the question.
 */
export function useDraftGuard({
  isDirty,
  discard,
  forget,
  saving = () => undefined,
  staysAt = () => false,
  isPlain = false,
}: DraftGuardOptions) {
  const isOpen = ref(false)
  /** The drafts that the question is about. */
  const asked = shallowRef<readonly OpenEditor[]>([])
  /** What the player wants to do. While the question is open, the newest wish counts. */
  let wanted: Leave | undefined
  /**
   * The player has given the draft up. That holds until something new is typed, as the editor may take a moment to go.
   */
  let isGivenUp = false
  const resume = () => (isGivenUp = false)
  watch(isDirty, (isNew) => isNew && resume(), { flush: 'sync' })
  useEventListener(window, 'input', resume)

  function keep() {
    wanted = undefined
    isOpen.value = false
  }

  function proceed() {
    const go = wanted
    keep()
    void go?.()
  }

  /** The player stays on the page, so drafts that were given up on the way out count again, too. */
  function stay() {
    keep()
    for (const guard of guards) guard.resume()
    onStay?.()
    onStay = undefined
  }

  async function untilSaved(): Promise<void> {
    const save = saving()
    if (!save) return
    await Promise.allSettled([save])
    await untilSaved()
  }

  /** `goesToo` tells which other editors go at the same time. */
  async function leave(go: Leave, goesToo: (editor: OpenEditor) => boolean = () => false) {
    if (wanted && !isOpen.value) return
    wanted = go
    if (saving()) await untilSaved()
    if (wanted !== go) return
    if (!isDirty() || isGivenUp) return proceed()
    const isAlike = (other: OpenEditor) => isPlain && other.isPlain && other.isAtRisk() && goesToo(other)
    asked.value = [...guards].filter((other) => other === editor || isAlike(other))
    isOpen.value = true
  }

  const mustWait = () => !isGivenUp && (isDirty() || saving() !== undefined)
  const isOnPage = inject(matchedRouteKey, undefined) !== undefined
  if (isOnPage)
    guardPage(
      (to) => mustWait() && !staysAt(to),
      (go) => leave(go, (other) => other.isOnPage),
    )
  if (!isPhone()) useEventListener(window, 'beforeunload', (event) => mustWait() && event.preventDefault())
  onScopeDispose(keep)

  const guard = reactive({
    /** The question is open; hidden, it keeps the draft. */
    isAsking: computed({ get: () => isOpen.value, set: (isShown) => isShown || stay() }),
    /** How many drafts it is about. */
    count: computed(() => asked.value.length),
    /** Does it at once, or when the player has given the draft up. */
    leave: (go: Leave) => leave(go),
    keep: stay,
    drop() {
      for (const draft of asked.value) draft.giveUp()
      proceed()
    },
  })
  const letGo = () => (isGivenUp = true)
  const editor: OpenEditor = {
    isPlain,
    isOnPage,
    isKept: forget !== undefined,
    leave: (go) => leave(go, () => true),
    mustWait,
    isAtRisk: () => isDirty() && !isGivenUp && !saving(),
    letGo,
    giveUp() {
      letGo()
      discard?.()
      forget?.()
    },
    resume,
  }
  guards.add(editor)
  onScopeDispose(() => guards.delete(editor))
  return guard
}

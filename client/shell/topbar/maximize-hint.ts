/*
 * Watches the window's size, the caller's wish and the visit's greeting, and shows the hint when
 * all three allow it. It goes after 30 seconds, through hideHint, or once the window is maximized
 * or a greeting comes.
 */
import { onScopeDispose, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { visitsGreeting } from '../../core/greetings/visit.ts'
import { replaysOneTimePrompts } from '../../core/one-time-prompts.ts'
import { readStored, writeStored } from '../../core/stored-values.ts'

const HINT_MS = 30_000
const SHOWN_KEY = 'kestova.maximizeHintShown'
/**
 * Read once when the module loads and shared by all callers, so a second use in the same run shows
 * nothing either.
 */
let wasShown = readStored(SHOWN_KEY) === '1'

/** Suggests once to use the whole screen, on a visit that has nothing else to say unasked. */
export function useMaximizeHint(
  isWanted: MaybeRefOrGetter<boolean>,
  isMaximized: MaybeRefOrGetter<boolean | undefined>,
) {
  const isHintShown = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined

  function hideHint() {
    clearTimeout(timer)
    isHintShown.value = false
  }

  watch(
    [() => toValue(isWanted), () => toValue(isMaximized), visitsGreeting] as const,
    ([wanted, maximized, greeting]) => {
      // Has to come before the wasShown test: that flag is already set while the hint shows, and
      // would return before hiding it.
      if (maximized || greeting !== undefined) return hideHint()
      // While isMaximized is still undefined the hint isn't used up, so a later false can show it.
      if (!wanted || maximized === undefined || (wasShown && !replaysOneTimePrompts())) return
      wasShown = true
      writeStored(SHOWN_KEY, '1')
      isHintShown.value = true
      clearTimeout(timer)
      timer = setTimeout(hideHint, HINT_MS)
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(timer))

  return { isHintShown, hideHint }
}

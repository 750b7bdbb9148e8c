import { onScopeDispose, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { useDesktopIntro } from '../../core/greetings/desktop-intro.ts'
import { replaysOneTimePrompts } from '../../core/one-time-prompts.ts'

const HINT_MS = 30_000
let wasShown = false

export function useMaximizeHint(
  isWanted: MaybeRefOrGetter<boolean>,
  isMaximized: MaybeRefOrGetter<boolean | undefined>,
) {
  const isHintShown = ref(false)
  const { open: isIntroOpen } = useDesktopIntro()
  let timer: ReturnType<typeof setTimeout> | undefined

  function hideHint() {
    clearTimeout(timer)
    isHintShown.value = false
  }

  watch(
    [() => toValue(isWanted), () => toValue(isMaximized), isIntroOpen] as const,
    ([wanted, maximized, introOpen]) => {
      if (maximized) return hideHint()
      if (!wanted || maximized === undefined || introOpen || (wasShown && !replaysOneTimePrompts())) return
      wasShown = true
      isHintShown.value = true
      clearTimeout(timer)
      timer = setTimeout(hideHint, HINT_MS)
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(timer))

  return { isHintShown, hideHint }
}

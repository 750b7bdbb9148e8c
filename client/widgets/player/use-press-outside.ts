import { useEventListener } from '@vueuse/core'
import { onScopeDispose, type Ref } from 'vue'

/** On touch screens, the click comes a moment after the release. */
const CLICK_DELAY_MS = 50

function swallow(event: Event) {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** Calls back when the player clicks outside of the element. The click does nothing else. */
export function usePressOutside(
  element: Readonly<Ref<HTMLElement | null>>,
  isOpen: Readonly<Ref<boolean>>,
  close: () => void,
) {
  let swallowing: AbortController | undefined
  const stop = () => swallowing?.abort()

  function swallowClick() {
    stop()
    const current = (swallowing = new AbortController())
    const { signal } = current
    const release = () => setTimeout(() => current.abort(), CLICK_DELAY_MS)
    document.addEventListener('click', swallow, { capture: true, signal })
    document.addEventListener('pointerup', release, { capture: true, signal })
    document.addEventListener('pointercancel', release, { capture: true, signal })
  }

  useEventListener(
    document,
    'pointerdown',
    ({ target }) => {
      if (!isOpen.value || (target instanceof Node && element.value?.contains(target))) return
      swallowClick()
      close()
    },
    { capture: true },
  )
  onScopeDispose(stop)
}

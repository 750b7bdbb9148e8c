import { useEventListener } from '@vueuse/core'
import { ref, type Ref } from 'vue'

/** For phone browsers that can only show videos in full screen. */
interface PhoneVideo extends HTMLVideoElement {
  webkitEnterFullscreen?(): void
}

type Element<Kind> = Readonly<Ref<Kind | null | undefined>>

/** Shows the clip with its controls in full screen or, where that isn't possible, the video alone. */
export function useFullscreenToggle(container: Element<HTMLElement>, video?: Element<HTMLVideoElement>) {
  const isFullscreen = ref(false)
  const fillsScreen = () => !!container.value && document.fullscreenElement === container.value
  useEventListener(document, 'fullscreenchange', () => (isFullscreen.value = fillsScreen()))

  async function toggle() {
    try {
      if (fillsScreen()) await document.exitFullscreen()
      else if (container.value && 'requestFullscreen' in container.value) await container.value.requestFullscreen()
      else (video?.value as PhoneVideo | null | undefined)?.webkitEnterFullscreen?.()
    } catch {
      // The browser refuses this without a click, for example. Nothing changes then.
    }
  }

  return { isFullscreen, toggle }
}

import { useEventListener } from '@vueuse/core'
import { ref, type Ref } from 'vue'

/** Phone browsers that show nothing but videos in full screen. */
interface PhoneVideo extends HTMLVideoElement {
  webkitEnterFullscreen?(): void
}

type Element<Kind> = Readonly<Ref<Kind | null | undefined>>

/** Shows a player with its controls in full screen; where that cannot be, the video alone. */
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
      // The browser refuses, for instance without a click: all stays as it is.
    }
  }

  return { isFullscreen, toggle }
}

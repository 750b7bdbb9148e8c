/*
 * Plays and stops sound previews, with one `playing` address per caller and a stop function shared
 * by all callers, so that starting a sound anywhere ends the last one.
 */
import { onScopeDispose, ref } from 'vue'
import { clamp } from '../../../shared/clamp.ts'

let stopLast: (() => void) | undefined

/** Plays one sound at a time, however many places have a button for it. */
export function useSoundPreview() {
  /** Its address. */
  const playing = ref<string>()
  let audio: HTMLAudioElement | undefined

  function stop() {
    audio?.pause()
    audio = undefined
    playing.value = undefined
  }

  function toggle(url: string, volume = 1) {
    // Must be read before `stopLast`, which may clear `playing`.
    const isOn = playing.value === url
    stopLast?.()
    if (isOn) return
    const next = new Audio(url)
    const finish = () => {
      // Pausing can reject an older play() late; that must not stop the newer sound.
      if (audio === next) stop()
    }
    next.volume = clamp(volume)
    next.addEventListener('ended', finish)
    next.play().catch(finish)
    audio = next
    playing.value = url
    stopLast = stop
  }

  onScopeDispose(stop)
  return { playing, toggle, stop }
}

/** "1.3 s" */
export const formatSoundDuration = (ms: number) => `${Math.max(0.1, Math.round(ms / 100) / 10)} s`

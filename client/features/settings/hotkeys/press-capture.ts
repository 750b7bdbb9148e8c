/*
 * Runs the capture of a press, from `start` until it is heard, times out, fails to begin or is
 * cancelled. Each of these ends in `finish`, which drops both subscriptions. A heard press then
 * stays in `captured` until it is stored, cancelled or replaced by a new start.
 */
import { onScopeDispose, reactive, ref, shallowRef } from 'vue'
import type { HotkeyAction } from '../../../../shared/bridge/hotkeys.ts'
import { getBridge } from '../../../core/build.ts'

interface Source<Press> {
  listen(heard: (press: Press) => void): (() => void) | undefined
  begin(action: HotkeyAction): Promise<void> | undefined
  cancel(): Promise<void> | undefined
}

/** Waits for one press that should become a hotkey. The host ends this after a while. */
export function usePressCapture<Press>({ listen, begin, cancel }: Source<Press>) {
  const target = ref<HotkeyAction>()
  const listening = ref(false)
  const captured = shallowRef<Press>()
  const applying = ref(false)
  let stops: readonly ((() => void) | undefined)[] = []

  function finish() {
    for (const unsubscribe of stops) unsubscribe?.()
    stops = []
    listening.value = false
  }

  function end() {
    // The host is only told while a capture is running. After a press or a timeout, there is
    // nothing left to cancel.
    if (listening.value) void cancel()?.catch(() => {})
    finish()
    captured.value = undefined
  }
  onScopeDispose(end)

  return reactive({
    target,
    listening,
    captured,
    applying,
    start(action: HotkeyAction, onHeard?: (press: Press) => void) {
      // Drops the subscriptions of an earlier start, or they would hear the next press as well.
      finish()
      target.value = action
      captured.value = undefined
      listening.value = true
      const hear = (press: Press) => {
        finish()
        captured.value = press
        onHeard?.(press)
      }
      // Subscribes before `begin`, so that a quick press or timeout isn't missed.
      stops = [listen(hear), getBridge()?.onHotkeyCaptureTimeout(finish)]
      begin(action)?.catch(finish)
    },
    cancel: end,
    /** If storing fails, the press stays visible, so that the player can try again. */
    async apply(store: () => Promise<unknown>) {
      applying.value = true
      try {
        await store()
        captured.value = undefined
      } catch (error) {
        console.warn('[settings] could not save the hotkey', error)
      }
      applying.value = false
    },
  })
}

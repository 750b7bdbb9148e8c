/*
 * Shows the current clip hotkey and runs the capture of a new one over the desktop bridge.
 * toggleCapture starts listening, and a captured key, a timeout, a press elsewhere or a second
 * toggle ends it; all of these go through finish, which removes the listeners. Only a captured key
 * goes on to be stored, and a refusal shows a message for a few seconds. The state belongs to one
 * call and is cleaned up with its scope.
 */
import { onScopeDispose, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { CapturedKeys } from '../../../shared/bridge/hotkeys.ts'
import type { ElectronApi } from '../../../shared/bridge/index.ts'
import { useAwaitedPress } from '../../core/desktop/awaited-press.ts'

const MESSAGE_MS = 4000

/** The key that saves a clip, and the way to another one: press the button, then the key. */
export function useClipHotkey(bridge: ElectronApi, button: () => HTMLElement | null) {
  const { t } = useI18n()
  const name = ref('')
  const isActive = ref(false)
  const isCapturing = ref(false)
  const message = ref('')
  useAwaitedPress(() => isCapturing.value)
  let stopListening: (() => void) | undefined
  let messageTimer: ReturnType<typeof setTimeout> | undefined

  async function load() {
    const hotkey = await bridge.getClipHotkey().catch(() => undefined)
    // A failed call leaves no name and isActive false, and then toggleCapture won't start a
    // capture.
    name.value = hotkey?.name ?? ''
    isActive.value = hotkey?.active === true
  }

  function tell(text = t('feed.clippingCard.hotkeyRejected')) {
    message.value = text
    // Without this, the timer of an earlier message would wipe a newer one too soon.
    clearTimeout(messageTimer)
    messageTimer = setTimeout(() => (message.value = ''), MESSAGE_MS)
  }

  function finish() {
    stopListening?.()
    stopListening = undefined
    isCapturing.value = false
  }

  function cancel() {
    // Keeps the host from being told to cancel when no capture runs, as on disposal.
    if (!isCapturing.value) return
    finish()
    void bridge.cancelHotkeyCapture().catch(() => {})
  }

  async function apply({ ok, warning, keycode, mouseButton, modifiers }: CapturedKeys) {
    // Stops listening before the first await, so that a second captured key can't start another
    // store meanwhile.
    finish()
    // Without a warning from the host, tell falls back to its default text.
    if (!ok) return tell(warning)
    const stored = await (
      mouseButton === undefined
        ? bridge.setClipHotkey(keycode ?? 0, modifiers)
        : bridge.setMouseHotkey('clip', mouseButton, modifiers)
    ).catch(() => null)
    if (stored?.name) name.value = stored.name
    else tell()
  }

  function toggleCapture() {
    if (isCapturing.value) return cancel()
    if (!isActive.value) return
    message.value = ''
    isCapturing.value = true
    const onPress = ({ target, button: pressed }: PointerEvent) => {
      // A press on the button itself is left to toggleCapture; cancelling here as well would let
      // the click that follows start a new capture. Other mouse buttons pass, since they can
      // become the hotkey.
      if (pressed === 0 && !(target instanceof Node && button()?.contains(target))) cancel()
    }
    // The capture phase sees the press even if an element stops it from bubbling; removal needs
    // the same flag.
    window.addEventListener('pointerdown', onPress, true)
    const stops = [
      bridge.onHotkeyCaptured((keys) => void apply(keys)),
      bridge.onHotkeyCaptureTimeout(finish),
      () => window.removeEventListener('pointerdown', onPress, true),
    ]
    stopListening = () => stops.forEach((stop) => stop())
    bridge.beginHotkeyCapture('clip').catch(finish)
  }

  const stopFollowing = bridge.onHotkeysActiveChange(() => void load()) // at a start, the page is often there first
  onScopeDispose(() => {
    stopFollowing()
    cancel()
    clearTimeout(messageTimer)
  })
  return { name, isActive, isCapturing, message, load, toggleCapture }
}

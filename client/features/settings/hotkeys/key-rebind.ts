/*
 * Shows the hotkeys for keyboard and mouse, captures a new press and stores it. All actions are
 * loaded at setup and again when the host reports a change. `start` opens a capture, the heard
 * press waits in `capture.captured`, and `apply` sends it to the bridge and shows the answer in
 * the same way as a loaded hotkey. While a press is awaited, a listener on the window holds back
 * other uses of the keys.
 */
import { useEventListener } from '@vueuse/core'
import { onScopeDispose, reactive, ref } from 'vue'
import { HOTKEY_ACTIONS, type CapturedKeys, type Hotkey, type HotkeyAction } from '../../../../shared/bridge/hotkeys.ts'
import { getBridge } from '../../../core/build.ts'
import { useAwaitedPress } from '../../../core/desktop/awaited-press.ts'
import { DESKTOP_SETTING_CHANGED } from '../../../core/navigation/settings-sheet.ts'
import { usePressCapture } from './press-capture.ts'

/**
 * The first name of each pair reads the hotkey, the second stores it. `satisfies` demands a pair
 * for a new action, and `as const` keeps the names exact enough to call them on the bridge.
 */
const operations = {
  capture: ['getCaptureHotkey', 'setCaptureHotkey'],
  clip: ['getClipHotkey', 'setClipHotkey'],
  quickSnip: ['getQuickSnipHotkey', 'setQuickSnipHotkey'],
} as const satisfies Record<HotkeyAction, unknown>

/** The hotkeys for keyboard and mouse, and the way to change them. */
export function useKeyRebind() {
  const bridge = getBridge()
  const names = reactive<Partial<Record<HotkeyAction, string>>>({})
  /** Whether this machine allows the program to read its keys. */
  const active = ref(false)
  const capture = usePressCapture<CapturedKeys>({
    listen: (heard) => bridge?.onHotkeyCaptured(heard),
    begin: (action) => bridge?.beginHotkeyCapture(action),
    cancel: () => bridge?.cancelHotkeyCapture(),
  })
  const isAwaited = useAwaitedPress(() => capture.listening)

  function show(action: HotkeyAction, hotkey: Hotkey | null | undefined) {
    // A failed call or a missing bridge leaves the last known name in place.
    if (!hotkey) return
    names[action] = hotkey.name
    active.value = hotkey.active
  }

  async function load(action: HotkeyAction) {
    show(action, await bridge?.[operations[action][0]]().catch(() => undefined))
  }

  // While a new hotkey is awaited, key presses must not do anything else, such as closing the settings.
  useEventListener(
    window,
    ['keydown', 'keyup', 'mousedown', 'mouseup', 'auxclick'],
    (event: KeyboardEvent | MouseEvent) => {
      // Left (0) and right (2) clicks pass, so the page can still be clicked during a capture. The
      // middle and side buttons are held back.
      const isPlainClick = event instanceof MouseEvent && (event.button === 0 || event.button === 2)
      if (isPlainClick || !isAwaited.value) return
      event.preventDefault()
      // Because the listener runs in the capture phase, this stops the event before it reaches
      // handlers further down the page.
      event.stopImmediatePropagation()
    },
    { capture: true },
  )
  const loadAll = () => HOTKEY_ACTIONS.forEach((action) => void load(action))
  loadAll()
  const stopFollowing = bridge?.onHotkeysActiveChange(loadAll)
  onScopeDispose(() => stopFollowing?.())

  return reactive({
    names,
    active,
    capture,
    start: (action: HotkeyAction) => capture.start(action),
    apply() {
      const { target, captured } = capture
      if (!bridge || !target || !captured?.ok) return
      const { keycode, modifiers, mouseButton } = captured
      // A rejected call leaves this function before the event is sent, and `capture.apply` then
      // keeps the press for another try.
      return capture.apply(async () => {
        show(
          target,
          mouseButton === undefined
            ? await bridge[operations[target][1]](keycode, modifiers)
            : await bridge.setMouseHotkey(target, mouseButton, modifiers),
        )
        window.dispatchEvent(new Event(DESKTOP_SETTING_CHANGED))
      })
    },
  })
}
export type KeyRebind = ReturnType<typeof useKeyRebind>

/*
 * Shows the hotkeys for controllers, captures a new press and stores it as a tap or a hold. A
 * captured press carries a judgement for both ways, and `hold` selects the one that is shown and
 * that `apply` sends. Loaded, stored and cleared bindings all pass through `show`, while
 * `onPadsChanged` updates the names, the controllers and the availability in between.
 */
import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import {
  HOTKEY_ACTIONS,
  type CapturedPad,
  type ConnectedPad,
  type HotkeyAction,
  type PadHotkey,
} from '../../../../shared/bridge/hotkeys.ts'
import { getBridge } from '../../../core/build.ts'
import { usePressCapture } from './press-capture.ts'

/** With these controllers, the system also reacts to the Share button. */
const GAME_BAR_PADS: ReadonlySet<string | undefined> = new Set(['xbox360', 'xboxone'])
const SHARE_BUTTON = 'misc1'

/** The hotkeys for controllers, and the way to change them. Buttons can be pressed, or held for a moment. */
export function usePadBindingCapture() {
  const bridge = getBridge()
  const states = reactive<Partial<Record<HotkeyAction, PadHotkey>>>({})
  /** Whether this machine can read controllers. */
  const available = ref(false)
  const pads = shallowRef<readonly ConnectedPad[]>([])
  const hold = ref(false)
  const capture = usePressCapture<CapturedPad>({
    listen: (heard) => bridge?.onPadCaptured(heard),
    begin: (action) => bridge?.beginPadCapture(action),
    cancel: () => bridge?.cancelPadCapture(),
  })

  // Switching `hold` only picks the other judgement, so the player doesn't have to press again.
  // Undefined while nothing is captured.
  const judgement = computed(() => capture.captured?.[hold.value ? 'hold' : 'tap'])
  const gameBarNote = computed(
    () =>
      GAME_BAR_PADS.has(capture.captured?.padType) && judgement.value?.binding.buttons.includes(SHARE_BUTTON) === true,
  )

  // Without a state, as after a failed call, everything shown stays as it is. The availability and
  // the controllers are shared by all actions, so the latest answer sets them.
  function show(action: HotkeyAction, state: PadHotkey | null | undefined) {
    if (!state) return
    states[action] = state
    available.value = state.available
    pads.value = state.pads
  }

  async function load(action: HotkeyAction) {
    show(action, await bridge?.getPadBinding(action).catch(() => undefined))
  }

  const stopPads = bridge?.onPadsChanged((change) => {
    available.value = change.available
    pads.value = change.pads
    for (const action of HOTKEY_ACTIONS) {
      const state = states[action]
      // An action that hasn't loaded yet is skipped, since a name alone is no complete state.
      if (state) state.name = change.names[action]
    }
  })
  onScopeDispose(() => stopPads?.())
  for (const action of HOTKEY_ACTIONS) void load(action)

  return reactive({
    states,
    available,
    pads,
    hold,
    judgement,
    gameBarNote,
    capture,
    // `hold` is set anew for each heard press, so an earlier choice doesn't carry over to the next
    // button.
    start: (action: HotkeyAction) =>
      capture.start(action, ({ tap, hold: held }) => {
        // A single button that games also use can only be a hotkey if it is held.
        hold.value = tap.warning === 'needs-chord-or-hold' && held.ok
      }),
    apply() {
      const { target } = capture
      const judged = judgement.value
      // A refused judgement never reaches the bridge. The player can still switch `hold` and apply
      // the other one.
      if (!bridge || !target || !judged?.ok) return
      return capture.apply(async () => show(target, await bridge.setPadBinding(target, judged.binding)))
    },
    async clear(action: HotkeyAction) {
      // `null` stands for no binding. If the call fails, the old one stays visible.
      show(action, await bridge?.setPadBinding(action, null).catch(() => undefined))
    },
  })
}
export type PadBindingCapture = ReturnType<typeof usePadBindingCapture>

/*
 * Drives the controller hotkeys through the fake bridge: `tell` plays the host's events, and the
 * tests read the resulting state.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import type { CapturedPad, PadHotkey } from '../../../../shared/bridge/hotkeys.ts'
import type { PadButton } from '../../../../shared/pad-binding.ts'
import { fakeBridge } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { usePadBindingCapture } from './pad-binding-capture.ts'

/**
 * One press comes with two judgements. `tap` only overrides the first, so holding the button stays
 * allowed.
 */
const chord = (button: PadButton, padType: string, tap: object = {}): CapturedPad => ({
  tap: { binding: { buttons: [button], holdMs: 0 }, name: button, ok: true, ...tap },
  hold: { binding: { buttons: [button], holdMs: 600 }, name: button, ok: true },
  padType,
})

test('a button that games also use must be held, unless the player chooses otherwise', async () => {
  const { bridge, tell } = fakeBridge()
  const pads = inSetup(usePadBindingCapture)
  pads.start('clip')
  tell('onPadCaptured', chord('south', 'ps5', { ok: false, warning: 'needs-chord-or-hold' }))
  expect([pads.hold, pads.judgement?.ok]).toEqual([true, true])

  // Now the refused tap is judged, so `apply` returns before it reaches the bridge.
  pads.hold = false
  await pads.apply()
  expect(bridge.setPadBinding).not.toHaveBeenCalled()
  pads.hold = true
  const state: PadHotkey = { binding: { buttons: ['south'], holdMs: 600 }, name: 'Cross', available: true, pads: [] }
  vi.mocked(bridge.setPadBinding).mockResolvedValue(state)
  await pads.apply()
  expect([pads.states.clip?.name, pads.capture.captured]).toEqual(['Cross', undefined])
  // Only the name changes here. 'clip' has a state from the answer above, so it can take the new
  // name.
  tell('onPadsChanged', { pads: [], available: true, names: { capture: '', clip: 'A', quickSnip: '' } })
  expect(pads.states.clip?.name).toBe('A')
})

// The button is the same in both rows, so the type of the controller alone decides about the note.
test.each([
  ['xboxone', true],
  ['ps5', false],
])('the Share button of a %s controller is also used by the system: %s', async (padType, isNoted) => {
  const { tell } = fakeBridge()
  const pads = inSetup(usePadBindingCapture)
  pads.start('capture')
  tell('onPadCaptured', chord('misc1', padType))
  await flushPromises()
  expect(pads.gameBarNote).toBe(isNoted)
})

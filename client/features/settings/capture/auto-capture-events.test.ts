/*
 * Checks with the fake bridge how events are toggled, searched and, for a paused game, explained.
 */
import { expect, test, vi } from 'vitest'
import type { TriggerOption } from '../../../../shared/game-events/triggers.ts'
import { fakeBridge } from '../../../test/fakes.ts'
import { pauseTextOf, useAutoCaptureEvents } from './auto-capture-events.ts'

const game: TriggerOption = { owGameId: '1', name: 'Game', offered: ['kill', 'ace', 'clutch'], armed: ['clutch'] }

test('events are stored in the game’s order, and a refused change is undone', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { bridge } = fakeBridge()
  const setTriggers = vi.mocked(bridge.settings.setAutoClipTriggers)
  vi.mocked(bridge.settings.getAutoClipTriggers).mockResolvedValue([game])
  const events = useAutoCaptureEvents()
  await events.load()
  setTriggers.mockRejectedValue(new Error('refused'))
  // Only 'clutch' is armed, and 'ace' is added before it because the list follows `offered`. The
  // rejected call leaves the loaded games as they were and logs one warning.
  await events.toggle(game, 'ace')
  expect(setTriggers).toHaveBeenLastCalledWith('1', ['ace', 'clutch'])
  expect([events.games.value, events.isSaving.value, warn.mock.calls.length]).toEqual([[game], false, 1])
  warn.mockRestore()

  events.search.value = '  GAM '
  expect(events.found.value).toEqual([game])
})

// In the first row, 'red' wins although it comes second: the order of the text table decides, not
// that of the reasons. An unknown reason gives no text.
test.each([
  [['gep-too-old', 'red'], 'stopped'],
  [['not-supported', 'gep-too-old'], 'update'],
  [['of another kind'], undefined],
])('%j shows the text "%s"', (reasons, text) => {
  expect(pauseTextOf({ ...game, paused: { reasons: reasons as never } })).toBe(text)
})

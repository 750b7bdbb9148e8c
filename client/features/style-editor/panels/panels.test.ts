/*
 * Mounts the panels with small parts of a template, types or clicks as a player would, and
 * compares the emitted events. A requested change arrives only as an event, so a test that needs
 * new props has to set them itself. Elements and triggers go through the shared schemas first, so
 * invalid test data fails at once.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { elementSchema, triggerSchema } from '../../../../shared/style-packs/pack.ts'
import { testI18n } from '../../../test/i18n.ts'
import CameraPanel from './CameraPanel.vue'
import PropertiesPanel from './PropertiesPanel.vue'
import TriggerPanel from './TriggerPanel.vue'

const global = { plugins: [testI18n()] }

function showElement(fields: object) {
  const element = elementSchema.parse({ id: 'a', name: 'A', ...fields })
  // The limit is a share, like the field itself; the panel has to show it as 100 in the message
  // that a test below expects.
  const problems = new Map([['xPercent', { code: 'too_big', message: '', maximum: 1 }]])
  const panel = mount(PropertiesPanel, { props: { element, problems, always: true }, global })
  return {
    panel,
    changes: () => panel.emitted('change'),
    type: (label: string, value: string) => panel.get(`input[aria-label="${label}"]`).setValue(value),
  }
}

test('a square keeps its height when its width is changed', async () => {
  const { type, changes } = showElement({ type: 'square', sizeUnits: 100 })
  await type('Width', '140')
  // Only a size of 100 was given, so that 100 has to be written as the height before the size
  // becomes 140.
  expect(changes()).toEqual([
    ['heightUnits', 100],
    ['sizeUnits', 140],
  ])
})

test('positions are typed in percent, and limited in percent', async () => {
  const { panel, type, changes } = showElement({ type: 'star', xPercent: 0.1234 })
  // 0.1234 is 12.34 percent, shown with one decimal.
  expect(panel.get<HTMLInputElement>('input[aria-label="X"]').element.value).toBe('12.3')
  expect(panel.text()).toContain('X: Must be at most 100')
  await type('X', '12.5')
  expect(changes()).toEqual([['xPercent', 0.125]])
})

test('a font that is missing on this computer stays selected, and a placeholder is added at the end', async () => {
  const font = { userFontId: '0b0b0b0b-0000-4000-8000-000000000000' }
  const { panel, changes } = showElement({ type: 'text', text: { content: 'GG', font } })
  expect(panel.find('[aria-label="Font: Uploaded font"]').exists()).toBe(true)
  // Without `userFonts`, the panel names the font in general terms; an empty list tells it that
  // this computer lacks the font.
  await panel.setProps({ userFonts: [] })
  expect(panel.find('[aria-label="Font: An uploaded font this computer doesn’t have"]').exists()).toBe(true)
  await panel
    .findAll('button')
    .find((each) => each.text() === '{handle}')
    ?.trigger('click')
  expect(changes()).toEqual([['text.content', 'GG{handle}']])
})

// Emptying a field has different results: the duration is removed for a rule about the last
// seconds but becomes 1 for a moment, and the beginning of the clip becomes 3. Shares are typed in
// percent, so 30 turns into 0.3.
test.each([
  [{ on: { lastSec: 5 }, durationSec: 3 }, 'Hold', '', ['durationSec', undefined]],
  [{ on: { moment: 'kill' }, durationSec: 3 }, 'Hold', '', ['durationSec', 1]],
  [{ on: { fromStartPct: 0.5 }, durationPct: 0.2 }, 'Hold', '30', ['durationPct', 0.3]],
  [{ on: { firstSec: 5 } }, 'Beginning of the clip', '', ['on.firstSec', 3]],
  [{ on: { lastPct: 0.5 } }, 'Last share of the clip', '25', ['on.lastPct', 0.25]],
])('%o with %s typed as "%s"', async (rule, label, typed, change) => {
  const triggers = [triggerSchema.parse({ elementIds: ['a'], ...rule })]
  const panel = mount(TriggerPanel, { props: { triggers, elements: [], sounds: [], problems: new Map() }, global })
  await panel.get(`input[aria-label="${label}"]`).setValue(typed)
  expect(panel.emitted('change')).toEqual([[0, ...change]])
})

test('trying another kind of border keeps the settings of the first', async () => {
  const border = { kind: 'color', color: '#FF0000', thicknessPercent: 0.1, radiusPercent: 0.3 } as const
  const panel = mount(CameraPanel, { props: { facecam: { enabled: true, border } }, global })
  const choose = (label: string) =>
    panel
      .findAll('[role="radio"]')
      .find((each) => each.text() === label)
      ?.trigger('click')
  // The props no longer hold the old border, so the panel must have remembered it to offer it
  // again under Color.
  await panel.setProps({ facecam: { enabled: true, border: { kind: 'none' } } })
  await choose('Color')
  await choose('Image')
  // Choosing Image asks for a picture and emits no change of its own.
  expect([panel.emitted('change'), panel.emitted('pickBorderImage')]).toEqual([[[{ border }]], [[]]])
})

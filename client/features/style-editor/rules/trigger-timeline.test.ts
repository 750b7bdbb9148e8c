/*
 * Mounts the timeline with a validated pack and a clip of 20 seconds, then checks what its lanes
 * show and which edits the keyboard and buttons emit. Lanes are found by their group role. The
 * emitted index is the place of the rule or camera range in the pack, which differs from the place
 * of its lane when an earlier one has no lane.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { validateStylePack } from '../../../../shared/style-packs/pack.ts'
import { testI18n } from '../../../test/i18n.ts'
import TriggerTimeline from './TriggerTimeline.vue'

const horn = { id: 'horn', name: 'Horn', sound: { kestovaSound: 'horn' } }

/**
 * The lanes are looked up anew on each call, because new props can change what is rendered.
 */
function show(triggers: object[], facecam = {}) {
  const elements = [
    { id: 'title', name: 'Title', type: 'star' },
    { id: 'count', name: 'Count', type: 'text', text: { content: '{count}' } },
  ]
  const pack = validateStylePack({ id: 'a', name: 'A', schemaVersion: 2, elements, sounds: [horn], triggers, facecam })
  const clip = { durationSec: 20, moments: [] }
  const props = { pack, clip, editable: true, playheadSec: 0 }
  const timeline = mount(TriggerTimeline, { props, global: { plugins: [testI18n()] } })
  return { timeline, lanes: () => timeline.findAll('[role="group"]') }
}

test('a rule for kills needs one in the clip, and a rule that only plays a sound has no lane', async () => {
  const onKill = { on: { moment: 'kill' }, elementIds: ['title'] }
  const { timeline, lanes } = show([{ on: { lastSec: 3 }, elementIds: ['horn'] }, onKill])
  // The clip has no moments yet, so the lane names the trigger it lacks instead of showing a bar.
  expect(lanes().map((lane) => lane.text())).toEqual(['Trigger: Kill'])
  await timeline.setProps({ clip: { durationSec: 20, moments: [{ atSec: 5, category: 'kill' }] } })
  expect(lanes()[0]?.text()).toBe('')
  await lanes()[0]?.get('[aria-label="End"]').trigger('keydown', { key: 'ArrowRight' })
  // The rule has index 1 although its lane is the first, as the sound rule before it has none. One
  // key press lengthens the hold from 2.5 to 2.6.
  expect(timeline.emitted('edit')).toEqual([[1, [['durationSec', 2.6]]]])
})

test('a rule without enough room in the clip, or without a text, says so', () => {
  const rules = Array.from({ length: 8 }, (_, at) => ({
    on: { fromStartSec: at },
    elementIds: [at === 3 ? 'count' : 'title'],
  }))
  const reasons = show(rules)
    .lanes()
    .map((lane) => /overlay limit|its text/.exec(lane.html())?.[0])
  const drawn = undefined
  // Undefined stands for a lane that gives neither reason. The rule at 3 uses the element with a
  // placeholder in its text, and of the others only the last exceeds the limit.
  expect(reasons).toEqual([drawn, drawn, drawn, 'its text', drawn, drawn, drawn, 'overlay limit'])
})

test("each time range of the camera can be changed, even if one before it is beyond the clip's end", async () => {
  // The range at 30 lies outside the clip, so the first lane belongs to the range with index 1.
  const shows = [{ on: { fromStartSec: 30 } }, { on: { fromStartSec: 5 }, durationSec: 5 }]
  const { timeline, lanes } = show([{ on: { lastSec: 3 }, elementIds: ['horn'] }], { enabled: true, shows })
  await lanes()[0]?.get('[aria-label="Start"]').trigger('keydown', { key: 'ArrowRight' })
  await timeline.get('[aria-label="Hide this stretch"]').trigger('click')
  // The start moves by 0.1 and the duration loses as much, so the range still ends at 10.
  const changes = [
    ['on', { fromStartSec: 5.1 }],
    ['durationSec', 4.9],
  ]
  expect([timeline.emitted('facecamEdit'), timeline.emitted('facecamRemove')]).toEqual([[[1, changes]], [[1]]])
})

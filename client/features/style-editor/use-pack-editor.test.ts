/*
 * Runs the whole editor against a fake bridge and service, and checks how its parts act together:
 * elements, sounds, rules, selection and preview all work on one draft. Each test opens a new
 * template and calls the same methods as the interface, then reads the draft or the selection.
 */
import { createPinia, setActivePinia } from 'pinia'
import { nextTick } from 'vue'
import { beforeEach, expect, test } from 'vitest'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { inSetup } from '../../test/in-setup.ts'
import { usePackEditor } from './use-pack-editor.ts'

// The fakes must be in place before an editor is created, because it starts loading pictures
// immediately.
beforeEach(() => {
  setActivePinia(createPinia())
  fakeBridge()
  fakeService({})
})

async function openNew() {
  const editor = inSetup(usePackEditor)
  await editor.open('new', 'Mine')
  return editor
}
/**
 * The two sounds differ only in key, reference and name, so a changed name can only come from the
 * replacement.
 */
const horn = { key: 'kestova:horn', ref: { kestovaSound: 'horn' }, name: 'Air horn', durationMs: 900, url: '/horn.mp3' }
const drum = { ...horn, key: 'kestova:drum', ref: { kestovaSound: 'drum' }, name: 'Drum' }

test('a new element is always visible until it gets a rule for a moment', async () => {
  const { document, selection, elements, ...editor } = await openNew()
  elements.add('text')
  const [{ id } = { id: '' }] = document.draft.elements
  expect(selection.elementId).toBe(id)
  // Adding creates the rule for the whole clip as well; switching to "triggered" below leaves one
  // rule, now for a kill.
  expect(document.draft.triggers).toMatchObject([{ elementIds: [id], on: { wholeClip: true } }])
  elements.show('triggered')
  expect(document.draft.triggers).toMatchObject([{ elementIds: [id], on: { moment: 'kill' } }])
  expect(editor.dock).toBe('rules')
})

test('deleting something that has its own rules must be confirmed', async () => {
  const { document, selection, elements, rules } = await openNew()
  elements.add('star')
  elements.add('circle')
  // Adding selects the new element, so this is the circle.
  const { id } = selection.element ?? { id: '' }
  elements.show('triggered')
  rules.add()
  elements.remove(id)
  // One rule comes from the switch to "triggered" and one from the explicit call. Both elements
  // are still there until the player confirms.
  expect([elements.removal, document.draft.elements.length]).toEqual([{ id, ruleCount: 2 }, 2])
  elements.confirmRemoval()
  // Only the star's rule for the whole clip is left, and the selection falls back to the star.
  expect([document.draft.triggers.length, selection.element?.type]).toEqual([1, 'star'])
})

test('replacing a sound keeps the name that the player has given it', async () => {
  const { document, sounds } = await openNew()
  // Asks for a replacement each time. In the first call there is no sound yet, and the pick is
  // simply added.
  const nameAfter = async (pick: typeof horn) => {
    sounds.startReplacing()
    sounds.add({ ...pick, source: 'kestova' })
    await nextTick()
    return document.draft.sounds.map(({ name, sound }) => ({ name, ...sound }))
  }
  expect(await nameAfter(horn)).toEqual([{ name: 'Air horn', kestovaSound: 'horn' }])
  // The name still came from the library, so it changes with the sound. Once the player has typed
  // one, as below, it stays.
  expect(await nameAfter(drum)).toEqual([{ name: 'Drum', kestovaSound: 'drum' }])
  sounds.change('name', 'Tada')
  expect(await nameAfter(horn)).toEqual([{ name: 'Tada', kestovaSound: 'horn' }])
})

test('trying a moment again replaces the first one', async () => {
  const { elements, preview } = await openNew()
  elements.add('text')
  elements.show('triggered')
  await nextTick()
  preview.fire({ category: 'kill' })
  preview.sec = 7
  preview.fire({ category: 'kill' })
  // A single moment remains, at the later position of 7.
  expect(preview.moments).toMatchObject([{ category: 'kill', atSec: 7 }])
})

test('the camera can be shown near the end of the clip, but not after it', async () => {
  const { document, rules } = await openNew()
  rules.addStretch(19.9)
  rules.changeStretch(0, [['durationPct', 0.5]])
  // The requested 19.9 is pulled back to 19.8, and changing the duration afterwards leaves that
  // start alone.
  expect(document.draft.facecam.shows).toEqual([{ on: { fromStartSec: 19.8 }, durationPct: 0.5 }])
})

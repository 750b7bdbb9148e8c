/*
 * Checks which actions are offered for items of different kinds, origins and places. `offered`
 * reduces the abilities to the names of those that are truthy, and the tests compare these names.
 */
import { expect, test } from 'vitest'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { fakeBridge } from '../../test/fakes.ts'
import { abilitiesOf } from './abilities.ts'
import type { LightboxProps } from './lightbox.ts'

/**
 * The basic item is an own clip with a local file. The cases override single fields: an empty
 * `filePath` means that there is no file on this machine.
 */
const clip: LibraryClip = {
  id: 'a',
  kind: 'clip',
  filePath: '/clips/a.mp4',
  mediaUrl: 'kestova-media://media/a.mp4',
  game: 'Hollow Reach',
  title: 'Untitled',
  capturedAt: '2026-01-02T20:00:00Z',
  fileSize: 1,
  sourceId: 'kestova',
  sourceName: 'Kestova',
  muted: false,
}
const vod = { ...clip, vod: { sessionClientId: 's' } as LibraryClip['vod'] & object }

/**
 * By default the page handles every event, so the result depends only on the item and the bridge.
 */
const offered = (page: Partial<LightboxProps>, hears = () => true) =>
  Object.entries(abilitiesOf({ item: clip, ...page }, hears))
    .filter(([, can]) => can)
    .map(([name]) => name)

// Each case has a name, the changed inputs, actions that must be offered and actions that must not
// be. Actions in neither list aren't checked, so a new ability doesn't break these cases.
test.each<[string, Partial<LightboxProps>, string[], string[]]>([
  ['an own clip', {}, ['trim', 'mark', 'rename', 'setGame', 'post', 'saveToCloud', 'delete'], ['trimsCopy', 'remove']],
  [
    "another program's clip",
    { item: { ...clip, sourceId: 'medal' } },
    ['trim', 'trimsCopy', 'mark', 'remove'],
    ['delete', 'setGame', 'micVolume'],
  ],
  [
    'a clip in the cloud only',
    { item: { ...clip, filePath: '' }, cloudClipId: 'c' },
    ['download', 'removeFromCloud'],
    ['rename', 'trim', 'delete', 'reveal', 'post'],
  ],
  [
    'a clip in the cloud that can be pulled',
    { item: { ...clip, filePath: '' }, cloudClipId: 'c', pullable: true },
    ['rename', 'trim', 'mark', 'mute'],
    ['trimsCopy', 'delete'],
  ],
  ['a stream recording', { item: vod }, ['rename'], ['trim', 'mute', 'post', 'saveToCloud', 'setGame']],
])('the actions for %s', (_, page, can, cannot) => {
  // abilitiesOf asks for the bridge when it is called, so the fake has to be there first.
  fakeBridge()
  const names = offered(page)
  expect(names).toEqual(expect.arrayContaining(can))
  expect(names.filter((name) => cannot.includes(name))).toEqual([])
})

// Marking is left because the markers of an own local clip can be stored through the bridge,
// without an event to the page.
test('actions that the page does not handle are not offered', () => {
  fakeBridge()
  expect(offered({}, () => false)).toEqual(['mark'])
})

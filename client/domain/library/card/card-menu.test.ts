/*
 * Tests the rules and the menu as one chain: the facts of an item go through `abilitiesOf`, and
 * the set it answers decides what `cardMenu` offers. The entries are then written as one line of
 * keys, so a row checks their order and grouping as well.
 */
import { expect, test } from 'vitest'
import type { VodSummary } from '../../../../shared/records/library.ts'
import { clipWith, screenshotWith } from '../../../features/captures/test-items.ts'
import { fakeBridge } from '../../../test/fakes.ts'
import { abilitiesOf, type CardFacts } from './card-abilities.ts'
import { cardMenu } from './card-menu.ts'

const vod: VodSummary = {
  sessionClientId: 's',
  state: 'ready',
  momentCount: 0,
  markerCount: 0,
  segmentCount: 1,
  interrupted: false,
  files: [],
}

test.each<[string, CardFacts, string]>([
  ['own clip', { item: clipWith() }, 'upload rename save-to-cloud | share captions style mute | delete'],
  ['screenshot', { item: screenshotWith() }, 'upload rename save-to-cloud | share | delete'],
  [
    'clip of another program',
    { item: clipWith({ sourceId: 'medal' }) },
    'upload rename save-to-cloud | share captions style mute | remove',
  ],
  ['stream recording', { item: clipWith({ sourceId: 'vod', vod }) }, 'rename | mute | remove'],
  [
    'clip in the cloud alone',
    { item: clipWith({ filePath: '' }), cloudClipId: 'c', pullable: true },
    'rename download remove-from-cloud | share captions style mute',
  ],
])('the menu of a %s offers what can be done with it', (_, facts, expected) => {
  // `abilitiesOf` offers `style` only where the bridge has `planStylePack`, and three of the rows
  // expect it.
  fakeBridge({ overlays: { planStylePack: () => {} } })
  const abilities = abilitiesOf(facts)
  // `String` gives each text key back as it is, so no translations are needed.
  const menu = cardMenu(facts, (action) => abilities.has(action), String)
  // A bar stands before each group but the first: three groups of one entry read "rename | mute |
  // remove".
  expect(menu.map(({ key, startsGroup }) => (startsGroup ? `| ${key}` : key)).join(' ')).toBe(expected)
})

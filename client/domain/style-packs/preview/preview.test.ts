/*
 * Checks the previews on small templates that go through validateStylePack, as real ones must.
 * Most use packOf, whose single text element `{label}` shows whether a moment's text was filled
 * in. Covered are the moments that a template waits for, where a demo moment is placed, the pinned
 * element, the sample captions and the frame chosen for a still.
 */
import { expect, test } from 'vitest'
import { drawFrame } from '../../../../shared/style-packs/drawing/scene.ts'
import { validateStylePack } from '../../../../shared/style-packs/pack.ts'
import { demoCaptionAt, demoCaptionCues, lookEffectDefaults } from './demo-captions.ts'
import { isMomentOnlyElement, packMomentKinds, placeDemoMoment } from './demo-moments.ts'
import { packShowcase } from './pack-showcase.ts'
import { buildPreviewScene, previewFrameFor } from './preview-scene.ts'

/**
 * Triggers show `shout` unless they name their own elements, and `more` can replace any field,
 * since both are spread last.
 */
const packOf = (triggers: object[], more: object = {}) =>
  validateStylePack({
    id: 'a',
    name: 'A',
    schemaVersion: 2,
    elements: [{ id: 'shout', name: 'Shout', type: 'text', text: { content: '{label}' } }],
    triggers: triggers.map((trigger) => ({ elementIds: ['shout'], ...trigger })),
    ...more,
  })
const onKill = { on: { moment: 'kill' } }
const kill = { category: 'kill' } as const

// The kill rule is there twice but listed once, and the marker's key is in lower case without its
// space.
test('a template tells what it waits for, each thing once', () => {
  const pack = packOf([onKill, { on: { moment: 'custom', marker: 'Big Play' } }, onKill])
  expect(packMomentKinds(pack).map(({ key }) => key)).toEqual(['kill', 'custom:bigplay'])
  expect([isMomentOnlyElement(pack, 'shout'), isMomentOnlyElement(packOf([{ on: { lastSec: 2 } }]), 'shout')]).toEqual([
    true,
    false,
  ])
})

// The clip lasts 18 s. At 16 s too little is left, so the moment starts over at 0; at 4 s it fits.
// With a lead of -1 the overlay starts a second before its moment, hence 4 and 5.
test.each([
  [packOf([onKill]), 16, { fromSec: 0, atSec: 0 }],
  [packOf([onKill]), 4, { fromSec: 4, atSec: 4 }],
  [packOf([{ ...onKill, leadSec: -1 }]), 4, { fromSec: 4, atSec: 5 }],
])('a moment fired at %# fits before the preview ends', (pack, nowSec, { fromSec, atSec }) => {
  expect(placeDemoMoment(pack, kill, nowSec, 18)).toMatchObject({ fromSec, moment: { atSec } })
})

// The clip has no moments, so `overlays` stays empty and the text can only come from the demo
// moment made for the pinned element.
test('an element that is worked on shows the text that a moment gives it', () => {
  const { props } = buildPreviewScene(packOf([onKill], { format: 'portrait' }), { durationSec: 18 }, 'shout')
  expect(props).toMatchObject({ ...previewFrameFor('portrait'), durationInFrames: 540, overlays: [] })
  expect(drawFrame(props, 100)[0]?.markup).toContain('ELIMINATED')
})

test('the sample caption goes round, word by word', () => {
  const cues = demoCaptionCues('Nice shot, let’s keep going', 2)
  expect([demoCaptionAt(cues, 4.5), demoCaptionAt(cues, -0.5)]).toEqual([
    { text: 'let’s keep', activeWord: 0 },
    { text: 'going', activeWord: 0 },
  ])
  expect(lookEffectDefaults(['shadow', 'box'], { backgroundOpacity: 0.3 })).toEqual({
    shadowPx: 4,
    look: ['box', 'shadow'],
  })
})

// The camera first shows at 4 s, which is frame 120 at 30 fps. Captions alone have no such time,
// so the still stays at frame 0.
test.each([
  [{ facecam: { enabled: true, shows: [{ on: { fromStartSec: 4 } }] } }, [120, 1, undefined]],
  [{ captions: { enabled: true } }, [0, undefined, 'GG']],
])('a template without elements is pictured when there is something to see: %o', (more, expected) => {
  const pack = validateStylePack({ id: 'a', name: 'A', schemaVersion: 2, ...more })
  const { frame, camera, captions } = packShowcase(pack, { line: 'GG' })
  expect([frame, camera?.shows.length, captions?.cues[0]?.text]).toEqual(expected)
})

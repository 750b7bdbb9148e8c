/*
 * Checks the drawn frames as strings, from parsed elements through `drawFrame` to style and
 * markup, and the rounding of corners on its own. The scene used throughout has 30 frames per
 * second and one overlay from second 1 to 3, so its elements show on frames 30 to 89. At 1920 by
 * 1080 one unit is exactly one pixel, which makes the expected sizes easy to read.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { elementSchema } from '../pack.ts'
import type { SceneElement } from '../planning.ts'
import { cornerRadiusPx, roundedPolygonPath, shapePoints } from './geometry.ts'
import { drawFrame, type PackSceneProps } from './scene.ts'

const text = { content: 'GG' }
/**
 * Parsing fills in what a test leaves out, so each test names only the fields it is about.
 */
const element = (fields: object): SceneElement => ({
  ...elementSchema.parse({ id: 'a', name: 'A', type: 'text', ...fields }),
  fromSec: 0,
  durationSec: 2,
})
const sceneOf = (elements: SceneElement[], more: Partial<PackSceneProps> = {}): PackSceneProps => ({
  width: 1920,
  height: 1080,
  fps: 30,
  durationInFrames: 90,
  assets: {},
  overlays: [{ startSec: 1, durationSec: 2, elements }],
  ...more,
})
const styleAt = (scene: PackSceneProps, frame: number) => drawFrame(scene, frame)[0]?.style ?? ''

test('an element rises into its place, stands, and is gone on its last frame', () => {
  const scene = sceneOf([element({ text, enter: 'slide-up', anchor: 'bottom-right', xPercent: -0.05 })])
  expect(styleAt(scene, 29)).toBe('')
  // On its first frame the element is still fully transparent and 48 units below its place.
  expect(styleAt(scene, 30)).toContain('opacity:0;transform:translate(-100%, -100%) translate(0px, 48px)')
  // Coming takes 0.35 × 30 = 10.5 frames, rounded to 11, so frame 41 is the first in place. The
  // anchor on the right at −0.05 gives 95%.
  expect(styleAt(scene, 41)).toContain('left:95%;top:100%;width:max-content;opacity:1;')
  expect(styleAt(scene, 41)).toContain('translate(0px, 0px) rotate(0deg) scale(1.0000)')
  expect(styleAt(scene, 89)).toContain('opacity:0;')
})

test('a pinned element stands still on every frame, over the others and only once', () => {
  const [pinned, other] = [element({ text }), element({ text, id: 'b' })]
  const scene = sceneOf([pinned, other], { pinned })
  // Frame 0 lies before the overlay, so only the pinned element shows. On frame 60 it is left out
  // of the overlay and drawn last.
  expect(drawFrame(scene, 0).map(({ elementId }) => elementId)).toEqual(['a'])
  expect(drawFrame(scene, 60).map(({ elementId }) => elementId)).toEqual(['b', 'a'])
  expect(styleAt(scene, 0)).toContain('opacity:1;')
})

test('what strangers wrote stays text', () => {
  const hostile = {
    content: '<img src=x onerror=alert(1)>',
    font: { userFontId: '0f8fad5b-d9cb-469f-a165-70867728950e' },
  }
  const [drawn] = drawFrame(sceneOf([element({ text: hostile })]), 60)
  expect(drawn?.markup).toContain('&lt;img src=x onerror=alert(1)&gt;')
  const image = element({ type: 'image', assetId: '0f8fad5b-d9cb-469f-a165-70867728950e' })
  const assets = { '0f8fad5b-d9cb-469f-a165-70867728950e': 'https://a/"onload="x' }
  // An unescaped quote would end the attribute and turn the rest of the address into another one.
  expect(drawFrame(sceneOf([image], { assets }), 60)[0]?.markup).toContain('src="https://a/&quot;onload=&quot;x"')
})

test('what the pages say of their own texts does not reach those that finished videos show, too', () => {
  // Reads the real style sheets, so a property newly added to a `body` rule there fails this test
  // until `textBox` sets it as well.
  const sheets = ['style.css', 'theme.css'].map((name) =>
    readFileSync(join(import.meta.dirname, '../../../client', name), 'utf8'),
  )
  const rules = sheets.flatMap((sheet) => [...sheet.matchAll(/^ *body \{([^}]*)\}/gm)].map(([, rule = '']) => rule))
  const inherited = rules.flatMap((rule) => [...rule.matchAll(/^ *([a-z][a-z-]+):/gm)].map(([, name = '']) => name))
  // Without this, patterns that no longer match anything would leave an empty list and the last
  // check would pass.
  expect(inherited).toContain('overflow-wrap')
  const markup = drawFrame(sceneOf([element({ text })]), 60)[0]?.markup
  // `background` is excepted because elements do not inherit it.
  expect(inherited.filter((name) => name !== 'background' && !markup?.includes(`${name}:`))).toEqual([])
})

test('corners are rounded as far as their roundness asks', () => {
  const triangle = shapePoints('triangle-acute') ?? []
  expect(roundedPolygonPath(triangle, 0)).toBe('M50.00,6.00 L94.00,84.00 L6.00,84.00 Z')
  expect(roundedPolygonPath(triangle, 0.5).match(/A/g)).toHaveLength(3)
  // A roundness counts as a share of half the side, 0.5 × 200 / 2 = 50; without one the radius
  // does, 12 × 2 = 24.
  expect([cornerRadiusPx(0.5, 12, 2, 200), cornerRadiusPx(undefined, 12, 2, 200)]).toEqual([50, 24])
})

/*
 * Checks where a camera lands on the canvas, first for single items through `obsItemRect`, then
 * for whole scenes through `findObsCameraRegion`. The scenes come from a plain record instead of a
 * connection. Items and answers still pass through the protocol's schemas, which fill in what a
 * case leaves out, such as crops and rotation.
 */
import { expect, test } from 'vitest'
import { findObsCameraRegion, obsItemRect } from './camera-region.ts'
import type { ObsClient } from './obs-client.ts'
import { obsAnswers, type ObsRequest, obsTransform } from './obs-protocol.ts'

const camera = { sourceWidth: 1280, sourceHeight: 720, positionX: 100, positionY: 50, scaleX: 0.25, scaleY: 0.25 }
const bounds = { boundsType: 'OBS_BOUNDS_SCALE_INNER', boundsWidth: 400, boundsHeight: 400 }

// The drawn size is 1280 × 0.25 = 320 by 720 × 0.25 = 180. Fitted into 400 × 400, the scale is 400
// / 1280 = 0.3125, which gives 400 × 225; half of the 175 left over moves it down from 50 to
// 137.5.
test.each([
  ['at its corner', camera, [100, 50, 320, 180]],
  ['at its middle', { ...camera, alignment: 0 }, [-60, -40, 320, 180]],
  ['mirrored', { ...camera, scaleX: -0.25 }, [-220, 50, 320, 180]],
  ['fitted into a box', { ...camera, ...bounds }, [100, 137.5, 400, 225]],
  [
    'filling a box',
    { ...camera, ...bounds, boundsType: 'OBS_BOUNDS_SCALE_OUTER', cropToBounds: true },
    [100, 50, 400, 400],
  ],
  ['turned', { ...camera, rotation: 90 }, [-80, 50, 180, 320]],
])('a camera %s', (_how, item, expected) => {
  const { x, y, w, h } = obsItemRect(obsTransform.parse(item)) ?? { x: 0, y: 0, w: 0, h: 0 }
  expect([x, y, w, h].map((value) => Math.round(value * 10) / 10)).toEqual(expected)
})

const input = (transform: object, more: object = {}) => ({
  inputKind: 'v4l2_input',
  sceneItemTransform: transform,
  ...more,
})
const scene = (sourceName: string, scale = 1) => ({
  sourceName,
  sourceType: 'OBS_SOURCE_TYPE_SCENE',
  sceneItemTransform: { sourceWidth: 1920, sourceHeight: 1080, scaleX: scale, scaleY: scale },
})

function findIn(scenes: Readonly<Record<string, object[]>>) {
  // One object answers every request, and the schema of the request picks its part.
  const call = async (request: ObsRequest, data?: { sceneName?: string }) =>
    obsAnswers[request].parse({
      baseWidth: 1920,
      baseHeight: 1080,
      currentProgramSceneName: 'Live',
      sceneItems: scenes[data?.sceneName ?? ''],
    })
  return findObsCameraRegion(call as ObsClient['call'])
}

// In the nested case the scene is halved, so x becomes 100 × 0.5 / 1920 = 0.026. In the last case
// the larger camera rules the smaller one out instead of giving way to it.
test.each([
  ['the larger of two', { Live: [input({ ...camera, scaleX: 0.2 }), input(camera)] }, [0.0521, 0.0463, 0.1667, 0.1667]],
  [
    'one in a group in a nested scene, which holds its own scene again',
    {
      Live: [scene('Inner', 0.5)],
      Inner: [scene('Live'), { ...scene('Group'), isGroup: true }],
      Group: [input(camera)],
    },
    [0.026, 0.0231, 0.0833, 0.0833],
  ],
  ['none that is hidden', { Live: [input(camera, { sceneItemEnabled: false })] }, undefined],
  ['none that fills the picture', { Live: [input({ ...camera, scaleX: 1.5, scaleY: 1.5 }), input(camera)] }, undefined],
])('viewers see %s', async (_what, scenes, expected) => {
  const { region } = await findIn(scenes)
  expect(region && Object.values(region)).toEqual(expected ?? null)
})

test('a camera without a picture is waking', async () => {
  expect(await findIn({ Live: [input({ sourceWidth: 0 })] })).toEqual({ region: null, isWaking: true })
})

/*
 * Plays lists of pointer events into the zoom and compares the view that results, and whether it
 * was a gesture. The frame is a square with a fixed box at the origin, so positions in the window
 * and in the frame are the same.
 */
import { expect, test } from 'vitest'
import { effectScope, ref } from 'vue'
import { usePinchZoom } from './pinch-zoom.ts'

const SIDE = 400
type Step = readonly [event: 'pointerdown' | 'pointermove' | 'pointerup', pointerId: number, x: number, y?: number]

function touch(steps: readonly Step[], pictureSize?: Parameters<typeof usePinchZoom>[1]) {
  const frame = document.createElement('div')
  frame.getBoundingClientRect = () => new DOMRect(0, 0, SIDE, SIDE)
  // The composable registers a window listener, and the scope gives it an owner outside a
  // component.
  const zoom = effectScope().run(() => usePinchZoom(ref(frame), pictureSize))
  if (!zoom) throw new Error('no zoom')
  for (const [event, pointerId, x, y = 0] of steps) {
    zoom.listeners[event](new PointerEvent(event, { pointerId, clientX: x, clientY: y }))
  }
  return { ...zoom.view.value, wasGesture: zoom.wasGesture() }
}

const spread = (from: number, to: number): Step[] => [
  ['pointerdown', 1, 0],
  ['pointerdown', 2, from],
  ['pointermove', 2, to],
]
/**
 * Only the ids count here, since a release doesn't read the position.
 */
const lift: Step[] = [
  ['pointerup', 1, 0],
  ['pointerup', 2, 0],
]

// In the first case, the fingers go from 100 to 250 px apart, so the scale is 2.5. Their middle is
// at 125, which must stay in place: 125 - 125 * 2.5 = -187.5.
test.each<[string, Step[], ReturnType<typeof touch>]>([
  ['two fingers zoom', spread(100, 250), { scale: 2.5, x: -187.5, y: 0, wasGesture: true }],
  ['at most four times', spread(100, 600), expect.objectContaining({ scale: 4 })],
  ['and leave it so', [...spread(100, 150), ...lift], expect.objectContaining({ scale: 1.5 })],
  [
    'back at its own size, it lies where it was',
    [...spread(100, 250), ['pointermove', 2, 50], ...lift],
    { scale: 1, x: 0, y: 0, wasGesture: true },
  ],
  [
    'one finger moves it, as far as its edge',
    [...spread(100, 200), ...lift, ['pointerdown', 1, 300], ['pointermove', 1, -900]],
    expect.objectContaining({ scale: 2, x: -SIDE, wasGesture: true }),
  ],
  [
    'a finger that hardly moves has tapped',
    [...spread(100, 200), ...lift, ['pointerdown', 1, 300], ['pointermove', 1, 295], ['pointerup', 1, 295]],
    expect.objectContaining({ wasGesture: false }),
  ],
])('%s', (_case, steps, view) => {
  expect(touch(steps)).toEqual(view)
})

test('a wide picture stays in the middle until it is higher than its frame, and never leaves it', () => {
  const wide = () => ({ width: SIDE, height: SIDE / 4 })
  const drag: Step[] = [...lift, ['pointerdown', 1, 0, 0], ['pointermove', 1, 0, 2000]]
  // The picture's top edge in the frame. At scale 2 it is 200 px high and centred, so the top is
  // at 100. At scale 4 it fills the 400 px, so the top is at 0, however far the finger drags.
  const topOf = (steps: Step[]) => {
    const { scale, y } = touch([...steps, ...drag], wide)
    return y + scale * (SIDE / 2 - SIDE / 8)
  }
  expect([topOf(spread(100, 200)), topOf(spread(100, 400))]).toEqual([SIDE / 4, 0])
})

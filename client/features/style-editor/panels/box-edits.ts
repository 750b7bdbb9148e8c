import { clamp } from '../../../../shared/clamp.ts'
import { CLIP_BOX_MAX_SIZE, CLIP_BOX_MIN_SIZE, type ClipBox } from '../../../../shared/style-packs/pack.ts'
import { tidyBox } from '../canvas/box-drag.ts'

/** Calculates the whole box when the player types one of its numbers. All numbers are shares of the frame. */

export type BoxField = keyof ClipBox

const CAMERA_MIN_SIZE = 0.05

const thousandths = (value: number) => Math.round(value * 1000) / 1000

/** The fields for position and length in the same direction. */
const directionOf = (field: BoxField) =>
  field === 'xPercent' || field === 'widthPercent'
    ? (['xPercent', 'widthPercent'] as const)
    : (['yPercent', 'heightPercent'] as const)

/** The camera must stay inside the frame. */
export function changeCameraBox(box: ClipBox, field: BoxField, value: number): ClipBox {
  const [position, length] = directionOf(field)
  const next = { ...box, [field]: value }
  const size = thousandths(clamp(next[length], CAMERA_MIN_SIZE, 1))
  const at = clamp(thousandths(next[position]), 0, thousandths(1 - size))
  return tidyBox({ ...box, [length]: size, [position]: at }, CAMERA_MIN_SIZE)
}

/**
 * The clip may reach beyond the frame. After resizing, it is moved so that as little of the frame as possible is empty.
 */
export function changeClipBox(box: ClipBox, field: BoxField, value: number): ClipBox {
  const [position, length] = directionOf(field)
  if (field === position) {
    const at = clamp(value, CLIP_BOX_MIN_SIZE - box[length], 1 - CLIP_BOX_MIN_SIZE)
    return tidyBox({ ...box, [position]: at }, CLIP_BOX_MIN_SIZE)
  }
  const size = thousandths(clamp(value, CLIP_BOX_MIN_SIZE, CLIP_BOX_MAX_SIZE))
  const room = thousandths(1 - size)
  const at = clamp(thousandths(box[position]), Math.min(0, room), Math.max(0, room))
  return tidyBox({ ...box, [length]: size, [position]: at }, CLIP_BOX_MIN_SIZE)
}

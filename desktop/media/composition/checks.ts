import type { ColorMatrix } from '../tool/probe-streams.ts'

/** A composition was asked for that cannot be drawn; the message says why. */
export class CompositionError extends Error {
  override name = 'CompositionError'
}

export interface Size {
  width: number
  height: number
}

/** The picture that a composition makes. */
export interface Frame extends Size {
  colors: ColorMatrix
}

/**
 * Options with which "scale" gives a picture the frame's colours. Newer tools convert pictures that say something else
 * than the one they are laid over, or nothing.
 */
export const colorsOf = ({ colors }: Pick<Frame, 'colors'>) => `out_color_matrix=${colors}:out_range=tv`

/** A part of a frame, in shares of its width and height. */
export interface FrameBox {
  xPercent: number
  yPercent: number
  widthPercent: number
  heightPercent: number
}

export interface Placement extends Size {
  x: number
  y: number
}

/** Shares that were added up may miss the edge by a rounding error. */
export const EDGE_SLACK = 1e-9

export const evenFloor = (value: number) => Math.floor(value / 2) * 2

function check(value: number, isGood: boolean, name: string, range: string) {
  if (!Number.isFinite(value)) throw new CompositionError(`${name} must be a finite number`)
  if (!isGood) throw new CompositionError(`${name} must be ${range}`)
  return value
}

export const finite = (value: number, name: string) => check(value, true, name, '')
export const sizeShare = (value: number, name: string) => check(value, value > 0 && value <= 1, name, 'within (0, 1]')
export const offsetShare = (value: number, name: string) => check(value, value >= 0 && value < 1, name, 'within [0, 1)')
export const share = (value: number, name: string) => check(value, value >= 0 && value <= 1, name, 'within [0, 1]')
export const shareUpTo = (value: number, most: number, name: string) =>
  check(value, value >= 0 && value <= most, name, `within [0, ${most}]`)
export const sizeShareUpTo = (value: number, most: number, name: string) =>
  check(value, value > 0 && value <= most, name, `within (0, ${most}]`)

/** Video sizes are even. */
export function evenPixels(value: number, name: string) {
  const rounded = evenFloor(Math.round(value))
  return check(Number.isFinite(value) ? rounded : value, rounded >= 2, name, 'at least 2 pixels')
}

export function requirePath(path: string, what: string) {
  if (!path) throw new CompositionError(`${what} layer requires a source path`)
  return path
}

/** Where a box lies on the frame, in pixels. */
export function placeBox(box: FrameBox, frame: Size, name: string): Placement {
  const widthShare = sizeShare(box.widthPercent, `${name}.widthPercent`)
  const heightShare = sizeShare(box.heightPercent, `${name}.heightPercent`)
  const left = offsetShare(box.xPercent, `${name}.xPercent`)
  const top = offsetShare(box.yPercent, `${name}.yPercent`)
  if (left + widthShare > 1 + EDGE_SLACK || top + heightShare > 1 + EDGE_SLACK)
    throw new CompositionError(`${name} reaches outside the frame`)
  const width = evenPixels(frame.width * widthShare, `${name}.widthPercent`)
  const height = evenPixels(frame.height * heightShare, `${name}.heightPercent`)
  return {
    width,
    height,
    x: Math.min(Math.round(frame.width * left), frame.width - width),
    y: Math.min(Math.round(frame.height * top), frame.height - height),
  }
}

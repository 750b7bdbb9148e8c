import { z } from 'zod'
import { clamp } from './clamp.ts'
import { isRecord } from './is-record.ts'

const CORNERS = ['top-left', 'top-right', 'bottom-left', 'bottom-right'] as const
export type Corner = (typeof CORNERS)[number]

/** A part of the camera's picture, in shares of its width and height. */
export interface FacecamCrop {
  xPercent: number
  yPercent: number
  widthPercent: number
  heightPercent: number
}

export interface FacecamPosition {
  /** 0 is the left edge, 1 the right one. */
  xPercent: number
  yPercent: number
}

export type FacecamBorder =
  | { kind: 'color'; color: string; thicknessPercent: number; radiusPercent: number }
  /** `image` names a stored border picture. */
  | { kind: 'image'; image: string; radiusPercent: number }

/** Where the camera's picture sits in a clip. Shares are of the clip's own width. */
export interface FacecamLayout {
  corner: Corner
  widthPercent: number
  marginPercent: number
  crop?: FacecamCrop
  /** Free placement; it takes the corner's place. */
  position?: FacecamPosition
  border?: FacecamBorder
}

const number = z.number()
const within = (least: number, most: number) => number.transform((value) => clamp(value, least, most))
const radius = within(0, 0.5).catch(0)

const crop = z
  .object({ xPercent: number.min(0), yPercent: number.min(0), widthPercent: number.gt(0), heightPercent: number.gt(0) })
  .refine(({ xPercent, widthPercent }) => xPercent + widthPercent <= 1)
  .refine(({ yPercent, heightPercent }) => yPercent + heightPercent <= 1)
  .refine(({ widthPercent, heightPercent }) => widthPercent < 1 || heightPercent < 1)

/** Sums of shares may miss the edge by a rounding error. */
const EDGE = 1 + 1e-9
const box = z
  .object({
    xPercent: number.min(0),
    yPercent: number.min(0),
    widthPercent: number.min(0.05),
    heightPercent: number.min(0.05),
  })
  .refine(({ xPercent, widthPercent }) => xPercent + widthPercent <= EDGE)
  .refine(({ yPercent, heightPercent }) => yPercent + heightPercent <= EDGE)

/** The part of the camera's picture to use; nothing for all of it. */
export const normalizeFacecamCrop = (value: unknown): FacecamCrop | undefined => crop.safeParse(value).data

/** An exact place for the camera in the frame, large enough to be seen. */
export const readFacecamBox = (value: unknown): FacecamCrop | undefined => box.safeParse(value).data

const border = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('color'),
    color: z.stringFormat('color', /^#[0-9a-f]{6}$/i).transform((color) => color.toUpperCase()),
    thicknessPercent: within(0.01, 0.15).catch(0.04),
    radiusPercent: radius,
  }),
  z.object({
    kind: z.literal('image'),
    image: z.stringFormat('border picture', /^[0-9a-f]{64}\.(png|webp)$/),
    radiusPercent: radius,
  }),
])

const layout = z.object({
  corner: z.enum(CORNERS).catch('bottom-right'),
  widthPercent: within(0.1, 0.4).catch(0.22),
  marginPercent: within(0, 0.15).catch(0.02),
  crop: crop.optional().catch(undefined),
  position: z
    .object({ xPercent: within(0, 1), yPercent: within(0, 1) })
    .optional()
    .catch(undefined),
  border: border.optional().catch(undefined),
})

/** Makes a whole layout of anything: what is missing or wrong takes its usual value. */
export function normalizeFacecamLayout(value: unknown): FacecamLayout {
  const { crop: cropped, position, border: framed, ...rest } = layout.parse(isRecord(value) ? value : {})
  return {
    ...rest,
    ...(cropped && { crop: cropped }),
    ...(position && { position }),
    ...(framed && { border: framed }),
  }
}

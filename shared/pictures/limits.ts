interface Size {
  readonly width: number
  readonly height: number
}

/** A small file can hold a picture that fills a computer's memory. */
export const MOST_PICTURE_PIXELS = 100_000_000
/** All that the largest usual screens show. */
export const SCREEN_PIXELS = 3840 * 2160

const [LONG_8K, SHORT_8K] = [8192, 4320]
export const SCREEN_8K_PIXELS = LONG_8K * SHORT_8K

/** No screen shows such a film whole, and hardly a computer plays it. */
export const isAbove8K = ({ width, height }: Size) =>
  Math.max(width, height) > LONG_8K || Math.min(width, height) > SHORT_8K

/** As large as that many pixels allow; its proportions stay. */
export function sizeWithin({ width, height }: Size, mostPixels: number): Size {
  const scale = Math.min(1, Math.sqrt(mostPixels / (width * height)))
  const side = (length: number) => Math.max(1, Math.floor(length * scale))
  return { width: side(width), height: side(height) }
}

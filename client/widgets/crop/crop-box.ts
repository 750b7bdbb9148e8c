/** The area that the player chose, in pixels of the whole picture after it was rotated. */
export interface CropBox {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  /** In degrees. */
  readonly rotate: number
  readonly scaleX: number
  readonly scaleY: number
}

export interface SizeLimits {
  readonly maxWidth?: number | undefined
  readonly maxHeight?: number | undefined
}

export interface Size {
  readonly width: number
  readonly height: number
}

/** The size of the box, reduced to the limits if necessary. The proportions stay the same. */
export function outputSizeOf({ width, height }: Size, { maxWidth = Infinity, maxHeight = Infinity }: SizeLimits): Size {
  const scale = Math.min(1, maxWidth / width, maxHeight / height)
  const side = (length: number) => Math.max(1, Math.round(length * scale))
  return { width: side(width), height: side(height) }
}

/** The picture's name with another ending, such as ".png". */
export function croppedNameOf(fileName: string, extension: string): string {
  const dot = fileName.lastIndexOf('.')
  return `${dot > 0 ? fileName.slice(0, dot) : fileName}.${extension}`
}

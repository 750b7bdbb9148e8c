/** What the player framed, in pixels of the whole picture after it was turned. */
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

/** As large as the box, or as the limits let it be; its proportions stay. */
export function outputSizeOf({ width, height }: Size, { maxWidth = Infinity, maxHeight = Infinity }: SizeLimits): Size {
  const scale = Math.min(1, maxWidth / width, maxHeight / height)
  const side = (length: number) => Math.max(1, Math.round(length * scale))
  return { width: side(width), height: side(height) }
}

/** The picture's own name with the ending of what it became. */
export function croppedNameOf(fileName: string, extension: string): string {
  const dot = fileName.lastIndexOf('.')
  return `${dot > 0 ? fileName.slice(0, dot) : fileName}.${extension}`
}

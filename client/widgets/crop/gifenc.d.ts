declare module 'gifenc' {
  /** Red, green, blue and, in "rgba4444", alpha. */
  type Color = [number, number, number, number?]
  type Format = 'rgb565' | 'rgba4444'

  interface FrameOptions {
    /** The palette of the first frame is used for frames without their own. */
    palette?: Color[] | undefined
    /** In milliseconds. */
    delay?: number
    /** 0 repeats for ever. */
    repeat?: number
    transparent?: boolean
    transparentIndex?: number
    dispose?: number
    colorDepth?: number
  }

  export function quantize(
    rgba: Uint8Array | Uint8ClampedArray,
    maxColors: number,
    options?: { format?: Format; oneBitAlpha?: boolean },
  ): Color[]
  export function applyPalette(rgba: Uint8Array | Uint8ClampedArray, palette: Color[], format?: Format): Uint8Array
  export function GIFEncoder(): {
    writeFrame(indexes: Uint8Array, width: number, height: number, options?: FrameOptions): void
    finish(): void
    bytes(): Uint8Array<ArrayBuffer>
  }
}

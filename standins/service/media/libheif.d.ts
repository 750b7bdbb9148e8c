declare module 'libheif-js/wasm-bundle.js' {
  interface Photo {
    is_primary(): boolean
    get_width(): number
    get_height(): number
    /** Fills `pixels` with four bytes for each pixel, then calls `done` with it, or with null if that failed. */
    display(pixels: { data: Uint8Array; width: number; height: number }, done: (pixels: object | null) => void): void
  }
  class HeifDecoder {
    /** The file's context, and its address in the library's memory. */
    decoder: { $$: { ptr: number } }
    decode(file: Uint8Array): Photo[]
  }
  const libheif: {
    HeifDecoder: typeof HeifDecoder
    /** Limits the pixels of each picture to the square of a side. */
    heif_context_set_maximum_image_size_limit(context: number, side: number): void
  }
  export default libheif
}

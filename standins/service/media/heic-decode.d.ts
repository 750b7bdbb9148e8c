/**
 * Types `all`, which lists a file's photos with their sizes; pixels need each photo's own
 * `decode`.
 */
declare module 'heic-decode' {
  interface Photo {
    width: number
    height: number
    /** Four bytes for each pixel. */
    decode(): Promise<{ data: Uint8ClampedArray }>
  }
  const decode: { all(options: { buffer: Uint8Array }): Promise<Photo[]> }
  export default decode
}

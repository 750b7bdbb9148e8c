/** The side of a square PNG, 0 for any other. */
export function pngSquareSize(bytes: Buffer): number {
  if (bytes.length < 24) return 0
  const width = bytes.readUInt32BE(16)
  return width === bytes.readUInt32BE(20) ? width : 0
}

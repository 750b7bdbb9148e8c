/**
 * Describes one uploaded font, its owner and where its bytes are kept.
 */
export interface Font {
  id: string
  ownerId: string
  familyName: string
  originalFilename: string
  sha256: string
  sizeBytes: number
  file: string
  createdAt: string
}

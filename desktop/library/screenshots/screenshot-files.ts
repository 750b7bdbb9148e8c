/*
 * Learns what a picture's file alone can tell: the dimensions in its PNG header, its size in bytes
 * and when it was last changed. findNew builds records from this for PNG files that have none, but
 * stores nothing, so its caller has to add them.
 */
import { open, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { StoredScreenshot } from './screenshot-record.ts'

/**
 * 8 bytes of signature, 4 of chunk length, 4 of chunk type, then width and height with 4 each: 24.
 */
const PNG_HEADER_BYTES = 24

export function pngSize(header: Uint8Array): { width: number; height: number } | undefined {
  const bytes = Buffer.from(header.buffer, header.byteOffset, header.byteLength)
  if (bytes.length < PNG_HEADER_BYTES || bytes.toString('latin1', 12, 16) !== 'IHDR') return undefined
  return { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
}

async function readPngSize(path: string): Promise<{ width: number; height: number } | undefined> {
  try {
    const file = await open(path)
    try {
      const { bytesRead, buffer } = await file.read(Buffer.alloc(PNG_HEADER_BYTES), 0, PNG_HEADER_BYTES, 0)
      // Without the cut, a file of 20 bytes would pass with a height of 0 from the unfilled
      // buffer.
      return pngSize(buffer.subarray(0, bytesRead))
    } finally {
      await file.close()
    }
  } catch {
    return undefined
  }
}

export async function describePicture(filePath: string) {
  const size = await readPngSize(filePath)
  // An unreadable header gives 0 by 0, while a missing file makes stat reject.
  return { width: size?.width ?? 0, height: size?.height ?? 0, fileSize: (await stat(filePath)).size }
}

async function adopt(path: string): Promise<StoredScreenshot> {
  const { mtime } = await stat(path)
  const size = await describePicture(path)
  return { filePath: path, game: 'Unknown', capturedAt: mtime.toISOString(), ...size, backfilled: true }
}

/** Pictures in the folder that have no record yet. */
export async function findNew(folder: string, screenshots: readonly StoredScreenshot[]) {
  const known = new Set(screenshots.map(({ filePath }) => filePath))
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const paths = entries
    .filter((entry) => entry.isFile() && entry.name.toLowerCase().endsWith('.png'))
    .map(({ name }) => join(folder, name))
    .filter((path) => !known.has(path))
  // A file that vanishes after the listing is left out without failing the others.
  const adopted = await Promise.all(paths.map((path) => adopt(path).catch(() => undefined)))
  return adopted.filter((each) => each !== undefined)
}

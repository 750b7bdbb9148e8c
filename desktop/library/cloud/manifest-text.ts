import { basename } from 'node:path'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'

const MAX_BYTES = 256_000

/** A manifest as the service keeps it; nothing when it is too large. Only names of files leave this machine. */
export function manifestText(manifest: ClipManifest): string | undefined {
  const { facecam, micSidecarWav, ...tracks } = manifest.tracks
  const text = JSON.stringify({
    ...manifest,
    tracks: {
      ...tracks,
      ...(micSidecarWav && { micSidecarWav: basename(micSidecarWav) }),
      ...(facecam && { facecam: { ...facecam, file: basename(facecam.file) } }),
    },
  })
  if (Buffer.byteLength(text) <= MAX_BYTES) return text
  console.warn('[media] manifest too large to store with the clip')
  return undefined
}

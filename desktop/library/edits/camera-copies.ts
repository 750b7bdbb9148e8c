import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { CameraTracks } from '../../files/camera-tracks.ts'
import { copyBytes } from '../../files/move-file.ts'
import { withCameraTrack } from '../manifests/cut-manifest.ts'

/**
 * The manifest for a copy of a clip. The copy gets its own copy of the camera's recording, because the clip's is moved
 * and deleted together with the clip.
 */
export async function withOwnCamera(
  manifest: ClipManifest,
  copyPath: string,
  cameraTracks: Pick<CameraTracks, 'pathFor'>,
): Promise<ClipManifest> {
  const { facecam } = manifest.tracks
  if (!facecam) return manifest
  const file = cameraTracks.pathFor(copyPath)
  try {
    await copyBytes(facecam.file, file)
    return withCameraTrack(manifest, () => file)
  } catch (error) {
    console.warn('[media] the copy of a clip gets no camera track', error)
    return withCameraTrack(manifest, () => undefined)
  }
}

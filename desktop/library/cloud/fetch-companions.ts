import { defined, patched } from '../../../shared/defined.ts'
import type { ClipManifest, FacecamTrack } from '../../../shared/records/clip-manifest.ts'
import { fetchFile } from '../../files/fetch-file.ts'
import { parseCleanTakeDetails, type CleanTakeDetails } from '../../media/facecam/camera-free-take.ts'
import { gainDelta } from '../../media/sound/mic-remix.ts'
import type { LibraryCore } from '../library-core.ts'
import { shiftCaptions } from '../../media/captions/caption-cues.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import type { CloudRecords, CompanionRow } from './cloud-records.ts'

/** Where the camera's recording lies in the take that begins so much earlier than the clip. */
function trackInTake({ offsetSec, inSec = 0, ...track }: FacecamTrack, earlierSec: number): FacecamTrack {
  const start = offsetSec - inSec + earlierSec
  return { ...track, offsetSec: Math.max(0, start), ...(start < 0 && { inSec: -start }) }
}

/** The manifest of the clip as it was before the camera was drawn in. */
function manifestOfTake(manifest: ClipManifest, { window, takeDurationSec, micGainDelta = 0 }: CleanTakeDetails) {
  const earlierSec = window?.startSec ?? 0
  const { facecam, micMixGain = 1 } = manifest.tracks
  const gain = gainDelta(micGainDelta, micMixGain)
  return patched(manifest, {
    capture: { ...manifest.capture, ...(takeDurationSec && { durationSec: takeDurationSec }) },
    moments: manifest.moments.map((moment) => ({ ...moment, atSec: moment.atSec + earlierSec })),
    captions: shiftCaptions(manifest.captions, earlierSec),
    tracks: patched(manifest.tracks, {
      facecam: facecam && trackInTake(facecam, earlierSec),
      micMixGain: gain === 1 ? undefined : gain,
    }),
    facecamBurnedIn: undefined,
  })
}

const fetched = async (companion: CompanionRow | undefined, path: string, signal: AbortSignal) =>
  companion !== undefined &&
  fetchFile(companion.url, path, signal).then(
    () => true,
    (error: unknown) => {
      console.warn('[media] could not bring a companion file back', error)
      return false
    },
  )

/** Brings back what belongs to a downloaded clip: the camera's recording, and the clip without the camera. */
export type FetchCompanions = (cloudClipId: string, clipPath: string, signal: AbortSignal) => Promise<void>

export function createFetchCompanions(
  { cameraTracks, index, manifests, now }: Pick<LibraryCore, 'cameraTracks' | 'index' | 'manifests' | 'now'>,
  originals: KeptOriginals,
  records: Pick<CloudRecords, 'companions'>,
): FetchCompanions {
  async function keepTake(clipPath: string, manifest: ClipManifest, details: CleanTakeDetails) {
    const { window, audioStripped, cameraLayout, micGainDelta } = details
    const markers = index.read(clipPath)?.markers?.map((marker) => ({
      ...marker,
      atSec: marker.atSec + (window?.startSec ?? 0),
    }))
    const savedAt = new Date(now()).toISOString()
    await manifests.park(clipPath, manifestOfTake(manifest, details))
    await index.patch(clipPath, {
      original: defined({
        savedAt,
        markers,
        window,
        audioStripped,
        cameraLayout,
        micGainDelta,
        cameraFree: true as const,
      }),
    })
  }

  return async function fetchCompanions(cloudClipId, clipPath, signal) {
    const manifest = manifests.read(clipPath)
    const { facecam } = manifest?.tracks ?? {}
    if (!manifest || !facecam) return
    const companions = await records.companions(cloudClipId)
    const companion = (wanted: string) => companions.find(({ kind }) => kind === wanted)

    const file = cameraTracks.pathFor(clipPath)
    const hasCamera = await fetched(companion('CAMERA_TRACK'), file, signal)
    const tracks = patched(manifest.tracks, { facecam: hasCamera ? { ...facecam, file } : undefined })
    const restored = { ...manifest, tracks }
    const take = companion('CLEAN_TAKE')
    if (hasCamera && manifest.facecamBurnedIn && (await fetched(take, originals.pathFor(clipPath), signal)))
      await keepTake(clipPath, restored, parseCleanTakeDetails(take?.details ?? ''))
    await manifests.write(clipPath, restored)
  }
}

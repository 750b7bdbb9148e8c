/*
 * Brings back the files that a downloaded clip needs to stay editable: first the camera's
 * recording, then the take without the camera. Each step rewrites a manifest to match what is now
 * on disk: the clip's own one points to the local recording, and a second one, parked beside it,
 * describes the take. Times in the parked manifest and in the returned record count from the start
 * of the take, not of the clip.
 */
import { defined, patched } from '../../../shared/defined.ts'
import type { ClipManifest, FacecamTrack } from '../../../shared/records/clip-manifest.ts'
import type { ClipMarker } from '../../../shared/records/library.ts'
import { fetchFile, FileRefused } from '../../files/fetch-file.ts'
import { parseCleanTakeDetails, type CleanTakeDetails } from '../../media/camera/camera-free-take.ts'
import { gainDelta } from '../../media/sound/mic-remix.ts'
import type { LibraryCore } from '../library-core.ts'
import type { KeptOriginal } from '../list/clip-index.ts'
import { shiftCaptions } from '../../media/captions/caption-cues.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import type { CloudRecords, CompanionRow } from './cloud-records.ts'

/** The camera's place within the uncut take, which begins earlier than the clip. */
function trackInTake({ offsetSec, inSec = 0, ...track }: FacecamTrack, earlierSec: number): FacecamTrack {
  // Where the recording's first frame falls on the take's timeline. With offsetSec 0, inSec 2 and
  // a take that begins 5 seconds earlier, this gives 3, and nothing has to be skipped any more.
  // With inSec 4 and 1 second it gives -3: the track then starts at 0 and skips the recording's
  // first 3 seconds.
  const start = offsetSec - inSec + earlierSec
  return { ...track, offsetSec: Math.max(0, start), ...(start < 0 && { inSec: -start }) }
}

/** The manifest of the clip as it was before the camera was drawn in. */
function manifestOfTake(manifest: ClipManifest, { window, takeDurationSec, micGainDelta = 0 }: CleanTakeDetails) {
  const earlierSec = window?.startSec ?? 0
  const { facecam, micMixGain = 1 } = manifest.tracks
  const gain = gainDelta(micGainDelta, micMixGain)
  // What happens at second 4 of the clip is at 6.5 in the take when the window starts at 2.5, so
  // moments, captions and camera all move by the same amount. Without a window they stay where
  // they are.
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

/** False for what the service does not have. */
const fetched = async (companion: CompanionRow | undefined, path: string, signal: AbortSignal) =>
  companion !== undefined &&
  fetchFile(companion.url, path, signal).then(
    () => true,
    (error: unknown) => {
      // Only a refused file counts as missing. Other errors, an abort among them, go on to the
      // caller, so that a broken download is not taken for a file that does not exist.
      if (!(error instanceof FileRefused)) throw error
      console.warn('[media] could not bring a companion file back', error)
      return false
    },
  )

/**
 * Downloads the files that belong to a clip: the camera's recording, and the clip without the camera, whose record it
 * returns. Throws when one didn't arrive: the clip's next edit would then delete that file in the cloud, too.
 */
export type FetchCompanions = (
  cloudClipId: string,
  clip: { path: string; markers?: readonly ClipMarker[] | undefined },
  signal: AbortSignal,
) => Promise<KeptOriginal | undefined>

export function createFetchCompanions(
  { cameraTracks, manifests, now }: Pick<LibraryCore, 'cameraTracks' | 'manifests' | 'now'>,
  originals: KeptOriginals,
  records: Pick<CloudRecords, 'companions'>,
): FetchCompanions {
  function recordOf(details: CleanTakeDetails, markers: readonly ClipMarker[] | undefined): KeptOriginal {
    const { window, audioStripped, cameraLayout, micGainDelta } = details
    return defined({
      savedAt: new Date(now()).toISOString(),
      markers: markers?.map((marker) => ({ ...marker, atSec: marker.atSec + (window?.startSec ?? 0) })),
      window,
      audioStripped,
      cameraLayout,
      micGainDelta,
      cameraFree: true as const,
    })
  }

  return async function fetchCompanions(cloudClipId, { path, markers }, signal) {
    const manifest = manifests.read(path)
    const { facecam } = manifest?.tracks ?? {}
    // A clip without a camera track has no companions to bring back, and the service is not asked.
    if (!manifest || !facecam) return undefined
    const companions = await records.companions(cloudClipId)
    if (!companions) throw new Error('the service did not tell what belongs to the clip')
    const companion = (wanted: string) => companions.find(({ kind }) => kind === wanted)

    const file = cameraTracks.pathFor(path)
    const hasCamera = await fetched(companion('CAMERA_TRACK'), file, signal)
    // The track either points to the file just downloaded or is dropped, so the manifest does not
    // name a recording that is not there.
    const tracks = patched(manifest.tracks, { facecam: hasCamera ? { ...facecam, file } : undefined })
    const restored = { ...manifest, tracks }
    // Written before the take is fetched: if that download throws, the clip's manifest already
    // matches the camera file.
    await manifests.write(path, restored)
    const take = companion('CLEAN_TAKE')
    // The take is wanted only when the camera is drawn into the clip and its recording has
    // arrived, since the take's manifest refers to that recording.
    const hasTake = hasCamera && manifest.facecamBurnedIn && (await fetched(take, originals.pathFor(path), signal))
    if (!hasTake) return undefined
    const details = parseCleanTakeDetails(take?.details ?? '')
    // Built from the restored manifest, not the one read at the start, so that it carries the
    // local path of the recording.
    await manifests.park(path, manifestOfTake(restored, details))
    return recordOf(details, markers)
  }
}

import { join } from 'node:path'
import type { ClipManifest, ManifestTracks } from '../../../shared/records/clip-manifest.ts'
import type { TrimSection } from '../../../shared/records/library.ts'
import { fingerprint, isSamePrint, type FilePrint } from '../../files/file-print.ts'
import type { LibraryCore } from '../library-core.ts'
import type { OwedTracks } from '../list/clip-index.ts'
import { cutFacecam } from '../manifests/cut-manifest.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'

/**
 * Recordings that belong to a capture, such as the camera's, and take long to cut. The clip is listed before that, and
 * may be edited meanwhile.
 */
export interface LateTracks {
  /**
   * Adds tracks to a capture, which the player may have trimmed by now. Returns its new manifest; undefined when there
   * are none, or another clip has its place.
   */
  addTracks(clipPath: string, find: () => Promise<ManifestTracks | undefined>): Promise<ClipManifest | undefined>
  /** The captures that still wait for their tracks, also since the last run. */
  owedTracks(): readonly (OwedTracks & { clipPath: string })[]
  /** Nothing more will be done about a capture's tracks. */
  settleTracks(clipPath: string): Promise<void>
}

const withTracks = (manifest: ClipManifest, tracks: ManifestTracks) => ({
  ...manifest,
  tracks: { ...manifest.tracks, ...tracks },
})

const cutTracks = ({ facecam, ...tracks }: ManifestTracks, { startSec }: TrimSection): ManifestTracks => ({
  ...tracks,
  ...(facecam && { facecam: cutFacecam(facecam, startSec) }),
})

export function createLateTracks(
  {
    cameraTracks,
    folders,
    index,
    manifests,
    turns,
  }: Pick<LibraryCore, 'cameraTracks' | 'folders' | 'index' | 'manifests' | 'turns'>,
  originals: Pick<KeptOriginals, 'pathFor'>,
): LateTracks {
  /** Where the file is that was captured. */
  function find(clipPath: string, captured: FilePrint | undefined) {
    const isThere = (path: string) => captured !== undefined && isSamePrint(captured, fingerprint(path))
    return isThere(clipPath) ? 'clip' : isThere(originals.pathFor(clipPath)) ? 'original' : undefined
  }

  async function store(clipPath: string, captured: FilePrint | undefined, tracks: ManifestTracks) {
    const place = find(clipPath, captured)
    const manifest = manifests.read(clipPath)
    if (!place || !manifest) return undefined
    const parked = manifests.readParked(clipPath)
    if (place === 'original' && parked) await manifests.park(clipPath, withTracks(parked, tracks))
    const { window } = (place === 'original' && index.read(clipPath)?.original) || {}
    const isKept = await manifests.write(clipPath, withTracks(manifest, window ? cutTracks(tracks, window) : tracks))
    return isKept ? manifests.read(clipPath) : undefined
  }

  return {
    async addTracks(clipPath, findTracks) {
      const captured = index.read(clipPath)?.tracksOwed?.file ?? fingerprint(clipPath)
      const tracks = find(clipPath, captured) && (await findTracks())
      if (!tracks) return undefined
      const manifest = await turns.take(clipPath, () => store(clipPath, captured, tracks))
      if (!manifest) await cameraTracks.remove(clipPath)
      return manifest
    },
    owedTracks: () =>
      Object.entries(index.entries()).flatMap(([name, { tracksOwed }]) =>
        tracksOwed ? [{ ...tracksOwed, clipPath: join(folders.clips, name) }] : [],
      ),
    async settleTracks(clipPath) {
      if (index.read(clipPath)?.tracksOwed) await index.patch(clipPath, { tracksOwed: undefined })
    },
  }
}

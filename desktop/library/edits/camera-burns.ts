import { rm } from 'node:fs/promises'
import { patched } from '../../../shared/defined.ts'
import type { FacecamLayout } from '../../../shared/facecam-layout.ts'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import type { ClipEdit, LibraryClip } from '../../../shared/records/library.ts'
import { fingerprint, isSamePrint, type FilePrint } from '../../files/file-print.ts'
import { moveFile } from '../../files/move-file.ts'
import { isSameCaption } from '../../media/captions/caption-cues.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { isOwn, type LibraryCore } from '../library-core.ts'
import {
  changeManifest,
  changeOriginal,
  EditRefused,
  refused,
  type ClipFacts,
  type ClipRewrites,
  type Rewrite,
} from '../rewrites/clip-rewrites.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import { manifestOfOriginal } from './back-in-original.ts'
import { remakeFromOriginal } from './from-original.ts'

/** A clip as it was when captions were drawn over it. */
interface BurnSource {
  seen: FilePrint | undefined
  captions: readonly ManifestCaption[]
}

/** Puts rendered versions in a clip's place, and takes them back. */
export interface CameraBurns {
  /** Puts a version with the camera drawn in into the clip's place. */
  replaceClipWithCameraBurn(clipPath: string, burnedFile: string, layout: FacecamLayout): Promise<boolean>
  /**
   * The same for players who keep no recording of the camera: neither that nor the clip without it stays. A clip that
   * was edited since its capture is left alone.
   */
  replaceClipForGood(clipPath: string, burnedFile: string): Promise<boolean>
  /** The same for a version with captions drawn in, unless the clip is another than the one that was drawn from. */
  replaceClipWithBurn(clipId: string, burnedFile: string, from: BurnSource): Promise<boolean>
  removeClipCamera(id: string): Promise<ClipEdit>
}

const withoutCameraTrack: Rewrite['change'] = ({ markers, manifest }) => ({
  markers,
  manifest: manifest && patched(manifest, { tracks: patched(manifest.tracks, { facecam: undefined }) }),
})

/**
 * Captions that are drawn in now are only kept in the original's manifest. Those that were written since the rendering
 * began stay in the clip's own.
 */
function withDrawn(facts: ClipFacts, drawn: readonly ManifestCaption[], originalSec: number | undefined): ClipFacts {
  if (facts.manifest?.captionsBurnedIn) return facts
  const parked = manifestOfOriginal(facts, originalSec, drawn)
  const captions = facts.manifest?.captions.filter((each) => !drawn.some((other) => isSameCaption(each, other)))
  const marked = changeOriginal({ ...facts, parked }, { pixelsEdited: true, cameraFree: undefined })
  return changeManifest(marked, { captions })
}

export function createCameraBurns(
  core: Pick<
    LibraryCore,
    'access' | 'cameraTracks' | 'clips' | 'ffmpegPath' | 'index' | 'locks' | 'manifests' | 'written'
  >,
  originals: KeptOriginals,
  rewrites: ClipRewrites,
): CameraBurns {
  const { access, cameraTracks, clips, index, locks, manifests } = core

  async function putBurn(
    clip: LibraryClip | undefined,
    burnedFile: string,
    change: Rewrite['change'],
    more: Partial<Rewrite> = {},
  ) {
    if (!clip || !(await access.isAllowed(burnedFile))) return false
    const edit = await rewrites.rewrite(clip, {
      make: (output) => moveFile(burnedFile, output),
      keep: 'first-original',
      change,
      failure: 'could not put the burned clip in place',
      ...more,
    })
    if (!edit.ok) await rm(burnedFile, { force: true })
    return edit.ok
  }

  async function replaceClipWithCameraBurn(clipPath: string, burnedFile: string, cameraLayout: FacecamLayout) {
    if (!clips.findByPath(clipPath)) await core.written() // the clip may be brand new
    const wasBurned = manifests.read(clipPath)?.facecamBurnedIn === true
    const wasDrawnOver = index.read(clipPath)?.original?.pixelsEdited === true
    return putBurn(clips.findByPath(clipPath), burnedFile, (facts) => {
      // The camera can be taken out again only if the original is from before anything was drawn into the clip.
      const isFree = (!wasBurned && !wasDrawnOver) || facts.original?.cameraFree === true
      const marked =
        isFree && !facts.original?.cutUnknown ? changeOriginal(facts, { cameraFree: true, cameraLayout }) : facts
      return changeManifest(marked, { facecamBurnedIn: true })
    })
  }

  async function replaceClipForGood(clipPath: string, burnedFile: string) {
    const clip = clips.findByPath(clipPath)
    const isPlaced = await putBurn(clip, burnedFile, withoutCameraTrack, {
      async make(output) {
        if (clip && originals.of(clip)) throw new EditRefused('the clip was edited since its capture')
        await moveFile(burnedFile, output)
      },
      keep: 'nothing',
    })
    if (isPlaced) await cameraTracks.remove(clipPath)
    return isPlaced
  }

  function replaceClipWithBurn(clipId: string, burnedFile: string, { seen, captions }: BurnSource) {
    const clip = clips.find(clipId)
    let originalSec: number | undefined
    return putBurn(clip, burnedFile, (facts) => withDrawn(facts, captions, originalSec), {
      async make(output) {
        if (!clip || !isSamePrint(seen, fingerprint(clip.filePath)))
          throw new EditRefused('the clip changed during the burn')
        originalSec = await readDuration(originals.of(clip)?.file ?? clip.filePath)
        await moveFile(burnedFile, output)
      },
    })
  }

  async function removeClipCamera(id: string): Promise<ClipEdit> {
    const clip = clips.find(id)
    if (!clip) return refused('clip not found')
    if (!isOwn(clip) || !(await access.isAllowed(clip.filePath))) return refused('file unavailable')
    if (locks.isHeld(id)) return refused('trim already in progress')
    const original = originals.cameraFreeOf(clip)
    if (!original) return refused('no camera to remove')
    const ffmpeg = core.ffmpegPath()
    if (!ffmpeg) return refused('ffmpeg unavailable')

    const stretch = original.record.window
    const edit = await rewrites.rewrite(clip, {
      async make(output, signal) {
        const micMixGain = manifests.read(clip.filePath)?.tracks.micMixGain
        await remakeFromOriginal(ffmpeg, original, { output, stretch, micMixGain }, { signal })
      },
      keep: 'nothing',
      change: (facts) => changeManifest(facts, { facecamBurnedIn: undefined }),
      failure: 'render failed',
    })
    return !edit.ok && edit.message === 'could not replace original' ? refused('render failed') : edit
  }

  return { replaceClipWithCameraBurn, replaceClipForGood, replaceClipWithBurn, removeClipCamera }
}

/*
 * Builds the edits that can be made to clips and joins them into one flat object, so that callers
 * needn't know which module an edit comes from. The modules share one core, one store of originals
 * and one way of rewriting files. Some also use each other's results, which is why new clips,
 * audio edits and rendered clips are created before the object is put together.
 */
import type { LibraryCore } from '../library-core.ts'
import type { ClipList } from '../list/clip-list.ts'
import type { ProcessingJobs } from '../list/processing.ts'
import type { ClipRewrites } from '../rewrites/clip-rewrites.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import { type AudioEdits, createAudioEdits } from './audio-edits.ts'
import { type CameraBurns, createCameraBurns } from './camera-burns.ts'
import { type CaptionedCopies, createCaptionedCopies } from './captioned-copies.ts'
import { type ClipCopies, createClipCopies } from './clip-copies.ts'
import { type ClipMarks, createClipMarks } from './clip-marks.ts'
import { type ClipTexts, createClipTexts } from './clip-texts.ts'
import { type ClipWork, createClipWork } from './clip-work.ts'
import { createDeleteClip } from './delete-clip.ts'
import type { Filmstrips } from './filmstrips.ts'
import { createLateTracks, type LateTracks } from './late-tracks.ts'
import { createNewClips } from './new-clips.ts'
import { createRenderedClips, type RenderedClips } from './rendered-clips.ts'
import { createRevert } from './revert.ts'
import { createStyledCopies, type StyledCopies } from './styled-copies.ts'
import { createTrims, type Trims } from './trims.ts'
import type { VodCuts } from './vod-cuts.ts'

/** All that can be done to a clip, by the player and by what works on clips for them. */
export interface ClipEdits
  extends
    AudioEdits,
    CameraBurns,
    CaptionedCopies,
    ClipCopies,
    ClipTexts,
    ClipWork,
    LateTracks,
    RenderedClips,
    StyledCopies,
    Trims {
  hideClip: ClipMarks['hide']
  deleteClip(id: string): Promise<boolean>
  /**
   * The type follows from what `createRevert` returns, so a change there reaches the callers of
   * this interface.
   */
  revertClip: ReturnType<typeof createRevert>
  /** Finds out again which stream of a rendered clip holds the microphone alone. */
  reprobeMicTrack: ClipRewrites['reprobeMicTrack']
}

/**
 * What the edits need besides the core. It is created outside and passed in, so the edits work on
 * the same instances as whoever else holds them.
 */
interface Parts {
  originals: KeptOriginals
  rewrites: ClipRewrites
  filmstrips: Filmstrips
  vodCuts: VodCuts
  processing: ProcessingJobs
  sourceTitles: ClipList['sourceTitles']
}

export function createClipEdits(
  core: LibraryCore,
  { originals, rewrites, filmstrips, vodCuts, processing, sourceTitles }: Parts,
): ClipEdits {
  // One instance for captioned, received and styled copies as well as trims.
  const newClips = createNewClips(core, originals)
  const audio = createAudioEdits(core, originals, rewrites)
  const renderedClips = createRenderedClips(core, originals)
  // Taken off their objects and passed on as plain functions, so neither may rely on `this`.
  const { setClipMuted } = audio
  const { withSoundOf } = renderedClips
  // Spreading copies an object's own properties only, so methods on a class prototype would be
  // lost. If two parts had a method of the same name, the later one would silently win; a new part
  // needs names that are still free.
  return {
    ...audio,
    ...renderedClips,
    ...createCameraBurns(core, originals, rewrites),
    ...createCaptionedCopies(core, originals, renderedClips, rewrites, newClips),
    ...createClipCopies(core, originals, newClips, setClipMuted),
    ...createClipTexts(core, sourceTitles),
    ...createClipWork(core, processing),
    ...createLateTracks(core, originals),
    ...createStyledCopies(core, renderedClips, rewrites, newClips),
    ...createTrims(core, { originals, rewrites, newClips, vodCuts, filmstrips, setClipMuted, withSoundOf }),
    hideClip: createClipMarks(core).hide,
    deleteClip: createDeleteClip(core, originals, filmstrips),
    revertClip: createRevert(core, originals, rewrites),
    reprobeMicTrack: rewrites.reprobeMicTrack,
  }
}

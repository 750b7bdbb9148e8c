import { existsSync } from 'node:fs'
import { extname } from 'node:path'
import type { ClipTrim, LibraryClip, TrimSection } from '../../../shared/records/library.ts'
import { discardFile } from '../../files/move-file.ts'
import { workFileOf } from '../../files/video-names.ts'
import { cutClip, cutSections } from '../../media/clips/clip-jobs.ts'
import { findStretch } from '../../media/clips/cut-start.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { trimRange, trimSections } from '../../media/clips/trim-ranges.ts'
import type { JobControls } from '../../media/tool/run-ffmpeg.ts'
import { isOwn, type LibraryCore } from '../library-core.ts'
import { cutMarkers, hiddenByCut, sliceManifest } from '../manifests/cut-manifest.ts'
import {
  changeManifest,
  changeOriginal,
  EditRefused,
  refused,
  refusedBy,
  type ClipFacts,
  type ClipRewrites,
} from '../rewrites/clip-rewrites.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import type { AudioEdits } from './audio-edits.ts'
import { markersOfOriginal, manifestOfOriginal } from './back-in-original.ts'
import type { Filmstrips } from './filmstrips.ts'
import { remakeFromOriginal } from './from-original.ts'
import type { NewClip, NewClips } from './new-clips.ts'
import type { RenderedClips } from './rendered-clips.ts'
import type { VodCuts, VodPiece } from './vod-cuts.ts'

/** Taken as the length of another program's clip if that can't be read. */
const MAX_UNKNOWN_LENGTH_SEC = 4 * 3600
/** Sound is written in blocks. A still longer result means that the cut did not end where it was asked to. */
const SLACK_SEC = 0.1
const MAX_ROUNDING_SEC = 0.001

export interface Trims {
  /** Cuts an own clip in place; of other clips a new one is made. */
  trimClip(id: string, startSec: number, endSec: number): Promise<ClipTrim>
  /** Joins several stretches to a new clip. */
  trimClipSections(id: string, sections: readonly TrimSection[]): Promise<ClipTrim>
}

interface Parts {
  originals: Pick<KeptOriginals, 'of' | 'samePictureOf'>
  rewrites: ClipRewrites
  newClips: NewClips
  vodCuts: VodCuts
  filmstrips: Pick<Filmstrips, 'settle'>
  setClipMuted: AudioEdits['setClipMuted']
  withSoundOf: RenderedClips['withSoundOf']
}

const lengthOf = (ranges: readonly TrimSection[]) =>
  ranges.reduce((total, { startSec, endSec }) => total + endSec - startSec, 0)

const shifted = ({ startSec, endSec }: TrimSection, bySec: number): TrimSection => ({
  startSec: startSec + bySec,
  endSec: endSec + bySec,
})

/**
 * Adds what is cut away now to the original's facts, so that it comes back when the player reverts the clip. The
 * original lasts `originalSec`.
 */
function withCutAway(facts: ClipFacts, range: TrimSection, originalSec: number | undefined): ClipFacts {
  // Once captions are part of the picture, the original's list stands for those that have been drawn.
  const captions = facts.original?.pixelsEdited
    ? facts.manifest?.captions.flatMap((caption) => hiddenByCut(caption, range.startSec, range.endSec - range.startSec))
    : undefined
  const parked = manifestOfOriginal(facts, originalSec, captions)
  return changeOriginal({ ...facts, parked }, { markers: markersOfOriginal(facts) })
}

function trimmedFacts(before: ClipFacts, range: TrimSection, originalSec: number | undefined): ClipFacts {
  const facts = withCutAway(before, range, originalSec)
  const { window: earlier, cutUnknown } = facts.original ?? {}
  const window = cutUnknown ? undefined : shifted(range, earlier?.startSec ?? 0)
  const sliced = facts.manifest && sliceManifest(facts.manifest, range.startSec, range.endSec)
  const markers = cutMarkers(facts.markers, range.startSec, range.endSec - range.startSec)
  const trimmed = { ...facts, markers, manifest: sliced }
  if (!sliced?.captionsBurnedIn) return changeOriginal(trimmed, { window })
  // Captions that are part of the picture need not be drawn again.
  const drawn = changeManifest(trimmed, { captions: [], captionsBurnedIn: undefined })
  return changeOriginal(drawn, { window, pixelsEdited: true })
}

async function checkLength(path: string, ranges: readonly TrimSection[]) {
  const cutSec = await readDuration(path)
  if (cutSec === undefined || cutSec <= lengthOf(ranges) + SLACK_SEC) return
  console.warn('[media] trimClip cut did NOT honor the in-point — refusing to keep it', { ranges, cutSec })
  throw new EditRefused('trim did not shorten the clip')
}

/** Answers what was cut, in seconds of the recording. */
async function cutCopy(ffmpeg: string, pieces: readonly VodPiece[], { workFile, stem }: NewClip, signal: AbortSignal) {
  const [first, ...others] = pieces
  if (!first) throw new Error('the stretch was never recorded')
  const cuts =
    others.length === 0
      ? [await cutClip(ffmpeg, { ...first, output: workFile }, { signal })]
      : await cutSections(ffmpeg, { input: first.input, output: workFile, sections: pieces, stem }, { signal })
  return cuts.map((cut, index) => shifted(cut, pieces[index]?.fromSec ?? 0))
}

export function createTrims(
  core: Pick<LibraryCore, 'access' | 'clips' | 'durationOf' | 'ffmpegPath' | 'index' | 'locks' | 'manifests'>,
  parts: Parts,
): Trims {
  const { access, clips, index, locks, manifests } = core
  const { originals, rewrites, newClips, vodCuts, filmstrips, setClipMuted, withSoundOf } = parts

  /** Finds what is wrong with a request before any file is touched. */
  async function check(id: string, validate: (clip: LibraryClip, durationSec: number) => TrimSection[] | undefined) {
    const clip = clips.find(id)
    if (!clip) return refused('clip not found')
    if (locks.isHeld(id)) return refused('trim already in progress')
    if (!(await access.isAllowed(clip.filePath))) return refused('file unavailable')
    const ranges = validate(clip, await core.durationOf(clip))
    return ranges ? { ok: true as const, clip, ranges } : undefined
  }

  /**
   * Cuts from the original, so that the picture isn't encoded again with each trim. Undefined when the clip can't be
   * made from its original.
   */
  async function cutAgain(
    ffmpeg: string,
    clip: LibraryClip,
    { output, ...range }: TrimSection & { output: string },
    controls: JobControls,
  ) {
    const original = originals.samePictureOf(clip)
    if (!original) return undefined
    const { window } = original.record
    const { startSec: fromSec, endSec: untilSec } = window ?? { startSec: 0, endSec: Infinity }
    const shown = window && (await findStretch(ffmpeg, original.file, window, controls))
    if (shown && Math.abs(shown.startSec - fromSec) > MAX_ROUNDING_SEC) return undefined // older entries are less exact
    const { startSec, endSec } = shifted(range, fromSec)
    const stretch = { startSec, endSec: Math.min(endSec, untilSec) } // a clip's sound may last longer than its picture
    const micMixGain = manifests.read(clip.filePath)?.tracks.micMixGain
    const cut = await remakeFromOriginal(ffmpeg, original, { output, stretch, micMixGain }, controls)
    return cut && shifted(cut, -fromSec)
  }

  async function trimInPlace(ffmpeg: string, clip: LibraryClip, wanted: TrimSection): Promise<ClipTrim> {
    let originalSec: number | undefined
    let range = wanted
    const edit = await rewrites.rewrite(clip, {
      async make(output, signal) {
        originalSec = await readDuration(originals.of(clip)?.file ?? clip.filePath)
        range =
          (await cutAgain(ffmpeg, clip, { output, ...wanted }, { signal })) ??
          (await cutClip(ffmpeg, { input: clip.filePath, output, ...wanted }, { signal }))
        await checkLength(output, [range])
      },
      keep: 'first-original',
      change: (facts) => trimmedFacts(facts, range, originalSec),
      failure: 'trim failed',
    })
    if (edit.ok) console.log('[media] trimClip done', { id: clip.id, ...range })
    return edit
  }

  async function addCopy(
    clip: LibraryClip,
    copy: NewClip,
    wanted: readonly TrimSection[],
    ranges: readonly TrimSection[],
  ): Promise<ClipTrim> {
    const cut = vodCuts.of(clip, wanted, ranges)
    const entry = {
      owner: cut ? cut.owner : isOwn(clip) ? index.read(clip.filePath)?.owner : undefined,
      game: cut ? cut.game : clip.game,
      title: cut?.title ?? clip.title,
      capturedAt: cut?.capturedAt ?? clip.capturedAt,
      markers: cut && cut.markers.length > 0 ? cut.markers : undefined,
      muted: clip.muted || undefined, // the new clip has its sound until it is muted below
    }
    const added = await newClips.add(copy, entry, async (path) => cut && vodCuts.describe(path, cut))
    if (!added) return refused('could not save the trimmed copy')
    if (clip.muted && added.clip) await setClipMuted(added.clip.id, true)
    console.log('[media] trimClip saved a copy', { id: clip.id, copy: added.path })
    return { ok: true, savedCopy: true, ...(added.clip && { clipId: added.clip.id }) }
  }

  async function cutStretches(
    ffmpeg: string,
    clip: LibraryClip,
    ranges: readonly TrimSection[],
    copy: NewClip,
    signal: AbortSignal,
  ) {
    const pieces = vodCuts.pieces(clip, ranges)
    try {
      return await cutCopy(ffmpeg, pieces, copy, signal)
    } catch (error) {
      if (pieces.every(({ input }) => existsSync(input))) throw error
      // The import of a stream has put another file in the place of the one that was being cut.
      return cutCopy(ffmpeg, vodCuts.pieces(clip, ranges), copy, signal)
    }
  }

  /** A muted clip's sound may be in its original alone. The new clip needs it for when the player unmutes it. */
  async function cutWithSound(
    ffmpeg: string,
    clip: LibraryClip,
    ranges: readonly TrimSection[],
    copy: NewClip,
    signal: AbortSignal,
  ) {
    const output = workFileOf(copy.stem + extname(clip.filePath), '.sound')
    const sounding = await withSoundOf(clip, clip.filePath, { output, signal })
    if (!sounding) return cutStretches(ffmpeg, clip, ranges, copy, signal)
    try {
      return await cutStretches(ffmpeg, { ...clip, filePath: sounding }, ranges, copy, signal)
    } finally {
      await discardFile(sounding)
    }
  }

  /** The clip's own file stays as it is; the lock only keeps others from rewriting it meanwhile. */
  async function trimToCopy(ffmpeg: string, clip: LibraryClip, ranges: readonly TrimSection[]): Promise<ClipTrim> {
    const trim = locks.run(clip.id, async (signal): Promise<ClipTrim> => {
      const copy = await newClips.begin().catch((error: unknown) => {
        console.warn('[media] trimClip could not create the staging folder', error)
      })
      if (!copy) return refused('staging unavailable')
      await filmstrips.settle(clip.id)
      let cut: readonly TrimSection[]
      try {
        cut = await cutWithSound(ffmpeg, clip, ranges, copy, signal)
        await checkLength(copy.workFile, cut)
      } catch (error) {
        await newClips.discard(copy)
        if (error instanceof EditRefused) return refused(error.problem)
        console.warn('[media] trimClip ffmpeg failed', error)
        return refusedBy(error, 'trim failed')
      }
      return addCopy(clip, copy, ranges, cut)
    })
    return trim ?? refused('trim already in progress')
  }

  return {
    async trimClip(id, startSec, endSec) {
      const checked = await check(id, (clip, durationSec) => {
        const known = durationSec || (isOwn(clip) ? 0 : Math.min(endSec, MAX_UNKNOWN_LENGTH_SEC))
        const range = trimRange(startSec, endSec, known)
        return range && [range]
      })
      if (!checked) {
        console.warn('[media] trimClip rejected: invalid range', { id, startSec, endSec })
        return refused('invalid trim range')
      }
      if (!checked.ok) return checked
      const { clip, ranges } = checked
      const ffmpeg = core.ffmpegPath()
      const range = ranges[0]
      if (!ffmpeg || !range) return refused('ffmpeg unavailable')
      console.log('[media] trimClip start', { id, sourceId: clip.sourceId, ...range, size: clip.fileSize })
      if (isOwn(clip)) return trimInPlace(ffmpeg, clip, range)
      return trimToCopy(ffmpeg, clip, ranges)
    },

    async trimClipSections(id, sections) {
      const checked = await check(id, (clip, durationSec) => {
        const furthest = Math.max(...sections.map(({ endSec }) => endSec))
        const known = durationSec || (isOwn(clip) ? 0 : Math.min(furthest, MAX_UNKNOWN_LENGTH_SEC))
        return trimSections(sections, known)
      })
      if (!checked) {
        console.warn('[media] trimClipSections rejected: invalid sections', { id, sections: sections.length })
        return refused('invalid sections')
      }
      if (!checked.ok) return checked
      const { clip, ranges } = checked
      const ffmpeg = core.ffmpegPath()
      if (!ffmpeg) return refused('ffmpeg unavailable')
      return trimToCopy(ffmpeg, clip, ranges)
    },
  }
}

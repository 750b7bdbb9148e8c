/*
 * Mutes and unmutes clips and changes how loud the microphone is in them. Each change to a file is
 * described as a `Rewrite`, with a function that makes the new file and one that gives the facts
 * to go with it, and is handed to `rewrites.rewrite`. Muting has two sides, the mark on the clip's
 * record and the sound in its file; `applyToFile` decides whether the file follows the mark. The
 * original's record links the edits: it holds whether the sound was stripped and how far the mic
 * was moved, which a later unmute depends on.
 */
import { patched } from '../../../shared/defined.ts'
import type { ClipEdit, LibraryClip } from '../../../shared/records/library.ts'
import { stripAudio } from '../../media/clips/clip-jobs.ts'
import { gainDelta, isAudibleDelta, micGain, remixMic } from '../../media/sound/mic-remix.ts'
import { isOwn, type LibraryCore } from '../library-core.ts'
import { changeManifest, changeOriginal, refused, type ClipRewrites, type Rewrite } from '../rewrites/clip-rewrites.ts'
import type { KeptOriginals, Original } from '../rewrites/kept-originals.ts'
import { createClipMarks } from './clip-marks.ts'
import { returnSound } from './return-sound.ts'

export interface AudioEdits {
  /** Answers the clip's record; `muted` tells whether it worked. Clips of other programs are only marked. */
  setClipMuted(id: string, muted: boolean): Promise<LibraryClip | undefined>
  /**
   * Takes any value, since `micGain` checks it. Reasons not to do the edit come back as a refusal.
   */
  setClipMicGain(id: string, gain: unknown): Promise<ClipEdit>
  /** Marks a clip that was made from a muted or unmuted one. */
  recordMuteOf(id: string, muted: boolean): Promise<void>
}

export function createAudioEdits(
  core: Pick<
    LibraryCore,
    'access' | 'changed' | 'clips' | 'cloud' | 'ffmpegPath' | 'index' | 'locks' | 'manifests' | 'settings'
  >,
  originals: KeptOriginals,
  rewrites: ClipRewrites,
): AudioEdits {
  const { clips, cloud, index, locks, manifests } = core
  const { setMuted } = createClipMarks(core)

  function mute(ffmpeg: string, clip: LibraryClip): Rewrite {
    return {
      async make(output, signal) {
        // Marked first, and also if the edit fails, so that the sound is never sent by mistake.
        await setMuted(clip.id, true)
        await stripAudio(ffmpeg, { input: clip.filePath, output }, { signal })
      },
      keep: 'first-original',
      // `audioStripped` speaks of the file and `muted` of the mark. They can differ, as a clip may
      // be marked while its file keeps the sound.
      change: (facts) => ({ ...changeOriginal(facts, { audioStripped: true }), muted: true }),
      failure: 'mute could not strip the clip audio',
    }
  }

  function unmute(ffmpeg: string, clip: LibraryClip, original: Original): Rewrite {
    const { window, micGainDelta, pixelsEdited, cameraFree } = original.record
    const manifest = manifests.read(clip.filePath)
    // Each of these means that the clip differs from its original in more than the sound, so
    // putting the original back would undo another edit. A clip that was muted and then trimmed
    // has a window, for example, and takes the second way below.
    const isOnlyMuted =
      !window && !isAudibleDelta(micGainDelta) && !pixelsEdited && !cameraFree && !manifest?.captionsBurnedIn
    const failure = 'unmute could not restore the clip audio'
    // Markers and captions set since stay in either case: only the sound comes back.
    if (isOnlyMuted)
      return {
        make: async () => original.file,
        keep: 'nothing',
        // The clip is its own original again, so the record of the original and the parked
        // manifest are dropped.
        change: (facts) => ({ ...facts, original: undefined, parked: undefined, muted: false }),
        failure,
      }
    return {
      async make(output, signal) {
        const micMixGain = manifest?.tracks.micMixGain
        // Keeps the clip's present picture and takes only the sound from the original, along with
        // the mic gain that the manifest names.
        await returnSound(ffmpeg, original, { picture: clip.filePath, output, micMixGain }, { signal })
      },
      keep: 'nothing',
      // The original stays on record here, because the clip's other edits can still be reverted to
      // it.
      change: (facts) => ({ ...changeOriginal(facts, { audioStripped: undefined }), muted: false }),
      failure,
    }
  }

  /** Nothing when the file need not, or cannot, follow. */
  async function applyToFile(clip: LibraryClip, muted: boolean): Promise<ClipEdit | undefined> {
    // A clip that was only marked isn't stripped, so unmuting it finds the file already right and
    // just the mark is changed.
    const isStripped = index.read(clip.filePath)?.original?.audioStripped === true
    // If it isn't known which part of the original the clip shows, its sound couldn't be brought back later. So the
    // file keeps its sound, and is only marked as muted.
    if (!isOwn(clip) || isStripped === muted || originals.of(clip)?.record.cutUnknown) return undefined
    const ffmpeg = core.ffmpegPath()
    // Without ffmpeg a mute can still be a mark. An unmute is refused instead, as the mark would
    // promise a sound that the file doesn't have.
    if (!ffmpeg) return muted ? undefined : refused('ffmpeg unavailable')
    if (muted) return rewrites.rewrite(clip, mute(ffmpeg, clip))
    const original = originals.of(clip)
    return original ? rewrites.rewrite(clip, unmute(ffmpeg, clip, original)) : refused('no original saved')
  }

  async function setClipMuted(id: string, muted: boolean) {
    const clip = clips.find(id)
    if (!clip || locks.isHeld(id)) return clip
    const edit = await applyToFile(clip, muted)
    // Only when there was nothing to do to the file. After a refused unmute the mark stays, since
    // the file is still silent.
    if (!edit) await setMuted(id, muted)
    // Covers changes of the mark without a finished rewrite: a clip that was only marked, or a
    // mute that failed after marking. The cloud must hear of those too. `clip` is the record from
    // before the edit, hence the second look.
    if (!edit?.ok && clip.muted !== clips.find(id)?.muted) {
      await cloud.rewritten(clip)
      cloud.replaceStale()
    }
    core.changed()
    return clips.find(id)
  }

  async function setClipMicGain(id: string, value: unknown): Promise<ClipEdit> {
    const clip = clips.find(id)
    if (!clip) return refused('clip not found')
    const { filePath } = clip
    if (!isOwn(clip) || !(await core.access.isAllowed(filePath))) return refused('file unavailable')
    const gain = micGain(value)
    if (gain === undefined) return refused('invalid gain')
    // Checked after the wait for access, during which another edit may have begun. From here to
    // the rewrite nothing is awaited, so none can slip in between.
    if (locks.isHeld(id)) return refused('trim already in progress')
    if (originals.of(clip)?.record.audioStripped) return refused('audio removed')
    const tracks = manifests.read(filePath)?.tracks
    if (tracks?.micStreamIndex === undefined) return refused('no isolated mic')
    const present = micGain(tracks.micMixGain) ?? 1 // a friend's clip may name any value
    // The file already contains the mic at its present gain, so only the difference is mixed in.
    const delta = gainDelta(present, gain)
    if (!isAudibleDelta(delta)) return { ok: true, clipId: id }
    const ffmpeg = core.ffmpegPath()
    if (!ffmpeg) return refused('ffmpeg unavailable')

    const { micStreamIndex } = tracks
    return rewrites.rewrite(clip, {
      make: (output, signal) => remixMic(ffmpeg, { input: filePath, output, delta, gain, micStreamIndex }, { signal }),
      keep: 'first-original',
      change(facts) {
        // Adds up all remixes since the original. A stored -0.5 followed by 0.5 makes 0, which is
        // recorded as no change at all, so a later unmute may put the original back.
        const total = gainDelta(0, (facts.original?.micGainDelta ?? 0) + delta)
        const remixed = changeOriginal(facts, { micGainDelta: isAudibleDelta(total) ? total : undefined })
        // A gain of 1 is stored as none, which matches the default used for `present`.
        const micMixGain = isAudibleDelta(gain - 1) ? gain : undefined
        return changeManifest(remixed, { tracks: patched(facts.manifest?.tracks ?? {}, { micMixGain }) })
      },
      failure: 'remix failed',
    })
  }

  return {
    setClipMuted,
    setClipMicGain,
    // Changes only the mark; the file is left as it is.
    async recordMuteOf(id, muted) {
      const clip = clips.find(id)
      if (!clip || clip.muted === muted) return
      await setMuted(id, muted)
      core.changed()
    },
  }
}

/*
 * Reads and changes the captions in a clip's manifest on behalf of the page. A request finds the
 * clip by its id, and edits go through `changeManifest`, whose callback gets the current manifest
 * and may decline by returning undefined. The answer to an edit is built from the manifest that
 * was stored, so the page sees the saved cues and not merely the ones it sent.
 */
import type { captions, CaptionsView, CueProblem } from '../../shared/bridge/captions.ts'
import type { Handlers } from '../../shared/bridge/define.ts'
import { parseCaptionStyle, type CaptionStyle } from '../../shared/captions/caption-style.ts'
import { resolveCaptionStyle } from '../../shared/captions/resolved-style.ts'
import type { Patch } from '../../shared/defined.ts'
import type { ClipManifest, ManifestCaption } from '../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../shared/records/library.ts'
import { isSameCaption, validateCues } from '../media/captions/caption-cues.ts'

/** The part of the clip library that captions are read from and stored in. */
export interface CaptionedClips {
  findClip(id: string): LibraryClip | undefined
  readManifest(clipPath: string): ClipManifest | undefined
  prepareManifest(clip: LibraryClip): Promise<boolean>
  changeManifest(
    clip: Pick<LibraryClip, 'id' | 'filePath'>,
    change: (now: ClipManifest) => Patch<ClipManifest> | undefined,
  ): Promise<ClipManifest | undefined>
  /** The captions that are part of the clip's picture. */
  drawnCaptions(clipPath: string): readonly ManifestCaption[]
}

export interface ClipCaptionsOptions {
  clips: CaptionedClips
  /** The style of captions that have none of their own. */
  usualStyle(): CaptionStyle
  isTranscribing(clipPath: string): boolean
}

/** Answers the page for the captions of clips, and for how they look. */
export function createClipCaptions({
  clips,
  usualStyle,
  isTranscribing,
}: ClipCaptionsOptions): Pick<
  Handlers<typeof captions>,
  'getCaptions' | 'updateCaptions' | 'updateStyle' | 'prepareCaptions'
> {
  function viewOf({ clipBasename, capture, captions: cues, captionStyle }: ClipManifest): CaptionsView {
    // The fallback is not stored, so a clip without a style of its own follows the usual one at
    // each read.
    const style = captionStyle ?? usualStyle()
    return { clipBasename, durationSec: capture.durationSec, cues, style, resolvedStyle: resolveCaptionStyle(style) }
  }

  function find(clipId: string) {
    const clip = clips.findClip(clipId)
    return { clip, manifest: clip && clips.readManifest(clip.filePath) }
  }

  // An undefined result, such as after a declined change, is told as `not-saved`.
  const answerOf = (stored: ClipManifest | undefined) =>
    stored ? ({ ok: true, captions: viewOf(stored) } as const) : ({ ok: false, reason: 'not-saved' } as const)

  return {
    getCaptions(clipId) {
      const { manifest } = find(clipId)
      return manifest ? viewOf(manifest) : null
    },
    async updateCaptions(edit) {
      // A missing `edit` does not throw here; the lookup then runs with an undefined id.
      const { clip, manifest } = find(edit?.clipId)
      if (!clip) return { ok: false, reason: 'no-clip' }
      // A running transcription merges its lines into the same manifest when it ends, so edits are
      // refused until then.
      if (isTranscribing(clip.filePath)) return { ok: false, reason: 'transcribing' }
      if (!manifest) return { ok: false, reason: 'no-manifest' }
      // The callback can only return a patch or undefined, so a validation problem is carried out
      // to the answer through this array.
      const problems: CueProblem[] = []
      const stored = await clips.changeManifest(clip, ({ capture, captions: known }) => {
        // The cue times belong to the length that was read before the wait. If a 30 s clip has 20
        // s by now, they would sit in the wrong places, so the edit ends as `not-saved`.
        if (capture.durationSec !== manifest.capture.durationSec) return undefined // it was cut meanwhile
        const checked = validateCues(edit.cues, known, capture.durationSec)
        if (!checked.ok) {
          problems.push(checked)
          return undefined
        }
        // Some may have been drawn into the picture just now, which the page may not know yet.
        const drawn = clips.drawnCaptions(clip.filePath)
        return { captions: checked.cues.filter((cue) => !drawn.some((other) => isSameCaption(cue, other))) }
      })
      return problems[0] ?? answerOf(stored)
    },
    async updateStyle(edit) {
      const { clip, manifest } = find(edit?.clipId)
      if (!clip) return { ok: false, reason: 'no-clip' }
      if (!manifest) return { ok: false, reason: 'no-manifest' }
      // When the parser gives nothing, `{}` is stored. That is not nullish, so `viewOf` then takes
      // it instead of the usual style.
      const captionStyle = parseCaptionStyle(edit.style) ?? {}
      return answerOf(await clips.changeManifest(clip, () => ({ captionStyle })))
    },
    async prepareCaptions(clipId) {
      const clip = clips.findClip(clipId)
      return clip ? clips.prepareManifest(clip) : false
    },
  }
}

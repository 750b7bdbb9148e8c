import type { captions, CaptionsView } from '../../shared/bridge/captions.ts'
import type { Handlers } from '../../shared/bridge/define.ts'
import { parseCaptionStyle, type CaptionStyle } from '../../shared/captions/caption-style.ts'
import { resolveCaptionStyle } from '../../shared/captions/resolved-style.ts'
import type { Patch } from '../../shared/defined.ts'
import type { ClipManifest } from '../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../shared/records/library.ts'
import { fingerprint, type FilePrint } from '../files/file-print.ts'
import { validateCues } from '../media/captions/caption-cues.ts'

/** The part of the clip library that captions are read from and stored in. */
export interface CaptionedClips {
  findClip(id: string): LibraryClip | undefined
  readManifest(clipPath: string): ClipManifest | undefined
  prepareManifest(clip: LibraryClip): Promise<boolean>
  changeManifest(
    clip: Pick<LibraryClip, 'id' | 'filePath'>,
    patch: Patch<ClipManifest>,
    seen: FilePrint | undefined,
  ): Promise<ClipManifest | undefined>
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
    const style = captionStyle ?? usualStyle()
    return { clipBasename, durationSec: capture.durationSec, cues, style, resolvedStyle: resolveCaptionStyle(style) }
  }

  function find(clipId: string) {
    const clip = clips.findClip(clipId)
    const manifest = clip && clips.readManifest(clip.filePath)
    return { clip, manifest, seen: clip && fingerprint(clip.filePath) }
  }

  async function store(clip: LibraryClip, patch: Patch<ClipManifest>, seen: FilePrint | undefined) {
    const stored = await clips.changeManifest(clip, patch, seen)
    return stored ? ({ ok: true, captions: viewOf(stored) } as const) : ({ ok: false, reason: 'not-saved' } as const)
  }

  return {
    getCaptions(clipId) {
      const { manifest } = find(clipId)
      return manifest ? viewOf(manifest) : null
    },
    async updateCaptions(edit) {
      const { clip, manifest, seen } = find(edit?.clipId)
      if (!clip) return { ok: false, reason: 'no-clip' }
      if (isTranscribing(clip.filePath)) return { ok: false, reason: 'transcribing' }
      if (!manifest) return { ok: false, reason: 'no-manifest' }
      const checked = validateCues(edit.cues, manifest.captions, manifest.capture.durationSec)
      return checked.ok ? store(clip, { captions: checked.cues }, seen) : checked
    },
    async updateStyle(edit) {
      const { clip, manifest, seen } = find(edit?.clipId)
      if (!clip) return { ok: false, reason: 'no-clip' }
      if (!manifest) return { ok: false, reason: 'no-manifest' }
      return store(clip, { captionStyle: parseCaptionStyle(edit.style) ?? {} }, seen)
    },
    async prepareCaptions(clipId) {
      const clip = clips.findClip(clipId)
      return clip ? clips.prepareManifest(clip) : false
    },
  }
}

import type { TranscribedAudio, Transcription } from '../../../shared/bridge/captions.ts'
import type { CaptionsSkipped } from '../../../shared/bridge/overlays.ts'
import type { ClipManifest, ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'

/** The captions of clips that a template writes on: those that are there, or what is said. */
export interface StyledCaptions {
  /** Begins to listen, if that is needed. */
  begin(clip: LibraryClip, micOnly: boolean): void
  /** Waits for the captions and forgets them. */
  take(clip: LibraryClip, micOnly: boolean): Promise<HeardCaptions>
}

export type HeardCaptions = { cues: readonly ManifestCaption[] } | { skipped: CaptionsSkipped }

export interface StyledCaptionsOptions {
  readManifest(clipPath: string): ClipManifest | undefined
  prepareManifest(clip: LibraryClip): Promise<boolean>
  transcriptions: {
    /** What is heard becomes the clip's captions. */
    transcribe(clip: LibraryClip, audio: TranscribedAudio): Promise<Transcription>
    /** The clip's captions stay as they are. */
    hear(clip: LibraryClip, audio: TranscribedAudio): Promise<Transcription>
    ended(clipPath: string): Promise<unknown>
  }
}

export function createStyledCaptions(options: StyledCaptionsOptions): StyledCaptions {
  const { readManifest, prepareManifest, transcriptions } = options
  const started = new Map<string, { micOnly: boolean; heard: Promise<HeardCaptions>; isOver: boolean }>()

  const ownCues = ({ filePath }: LibraryClip) => readManifest(filePath)?.captions ?? []

  /** Transcribes everybody's words; only the player's if the microphone has a track of its own. */
  async function transcribe(clip: LibraryClip): Promise<Transcription> {
    const { micSidecarWav, micStreamIndex } = readManifest(clip.filePath)?.tracks ?? {}
    if (micSidecarWav !== undefined || micStreamIndex !== undefined) {
      const heard = await transcriptions.transcribe(clip, 'isolated-mic')
      if (!heard.ok || heard.cues.length > 0) return heard
      console.log('[overlays] the isolated microphone held no speech; transcribing the mix instead')
    }
    return transcriptions.transcribe(clip, 'everything')
  }

  async function listen(clip: LibraryClip, micOnly: boolean): Promise<HeardCaptions> {
    await transcriptions.ended(clip.filePath) // which may just bring the captions
    await prepareManifest(clip)
    if (!micOnly && ownCues(clip).length > 0) return { cues: ownCues(clip) }
    const heard = await (micOnly ? transcriptions.hear(clip, 'isolated-mic') : transcribe(clip))
    if (!heard.ok) return { skipped: heard.reason === 'no-isolated-mic' ? 'no-mic' : 'failed' }
    return heard.cues.length > 0 ? heard : { skipped: 'no-speech' }
  }

  function start(clip: LibraryClip, micOnly: boolean, earlier?: Promise<unknown>) {
    const heard = Promise.resolve(earlier)
      .then(() => listen(clip, micOnly))
      .catch((error: unknown) => {
        console.warn('[overlays] the pack transcription failed', error)
        return { skipped: 'failed' } as const
      })
      .finally(() => (job.isOver = true))
    const job = { micOnly, heard, isOver: false }
    started.set(clip.id, job)
    return job
  }

  return {
    begin(clip, micOnly) {
      const earlier = started.get(clip.id)
      // The result for an earlier template may be outdated, if the clip has changed since.
      if (!earlier || earlier.isOver || earlier.micOnly !== micOnly) start(clip, micOnly, earlier?.heard)
    },
    async take(clip, micOnly) {
      const known = started.get(clip.id)
      const job = known?.micOnly === micOnly ? known : start(clip, micOnly, known?.heard)
      const heard = await job.heard
      if (started.get(clip.id) === job) started.delete(clip.id)
      // The player may have corrected them since.
      return 'cues' in heard && !micOnly && ownCues(clip).length > 0 ? { cues: ownCues(clip) } : heard
    },
  }
}

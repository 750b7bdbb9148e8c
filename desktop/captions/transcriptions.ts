import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type {
  TranscribedAudio,
  Transcription,
  TranscriptionProblem,
  TranscriptionProgress,
} from '../../shared/bridge/captions.ts'
import { defined } from '../../shared/defined.ts'
import type { ManifestCaption } from '../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../shared/records/library.ts'
import { refused } from '../../shared/refused.ts'
import type { DownloadProgress } from '../files/download-checked.ts'
import { type FilePrint, fingerprint, isSamePrint } from '../files/file-print.ts'
import { createJobFolders } from '../files/job-folders.ts'
import { clampCuesToClip } from '../media/captions/caption-cues.ts'
import { speechPrompt } from '../media/speech/game-words.ts'
import type { SpeechModel, SpeechModels } from '../media/speech/speech-models.ts'
import { createSpeechListener } from '../media/speech/speech-listener.ts'
import type { SpeechTool } from '../media/speech/speech-tool.ts'
import { checkMicrophoneLevel, extractVoice, findVoiceTrack } from '../media/speech/voice-track.ts'
import { hasSound } from '../media/tool/probe-streams.ts'
import type { CaptionedClips } from './clip-captions.ts'

/** Turns what is said in clips into captions, one job a clip at a time. */
export interface Transcriptions {
  /** Hears the microphone alone unless told otherwise. Lines that the player has edited stay. */
  transcribe(clip: LibraryClip, audio?: TranscribedAudio): Promise<Transcription>
  /** Answers what `transcribe` would, but leaves the clip's own captions as they are. */
  hear(clip: LibraryClip, audio?: TranscribedAudio): Promise<Transcription>
  /** Whether a job runs for the clip; for any clip, when none is named. */
  isRunning(clipPath?: string): boolean
  /** Waits for the clip's job, if there is one. */
  ended(clipPath: string): Promise<unknown>
  /** False when none runs. */
  cancel(clipPath: string): boolean
  /** Ends all jobs and waits until they have let go of their files. */
  stop(): Promise<void>
}

export interface TranscriptionsOptions {
  clips: CaptionedClips & {
    /** The signal ends the work when the clip is deleted. */
    readClip<T>(clipId: string, work: (signal: AbortSignal) => Promise<T>): Promise<T>
  }
  userData: string
  ffmpegPath: () => string | undefined
  tool: SpeechTool
  models: SpeechModels
  /** The model for the player's language; nothing when this build does not know it. */
  model(): SpeechModel | undefined
  language(): string
  /** A game then has the graphics card to itself. */
  isPlaying(): boolean
  onProgress(progress: TranscriptionProgress): void
}

/** Why a job ends when one of its steps fails, and what the log then says. */
const STEPS = {
  tool: ['whisper-missing', 'the speech tool could not be made'],
  model: ['model-unavailable', 'the whisper model is unavailable'],
  voice: ['audio-extract-failed', 'could not extract the mic track'],
  speech: ['transcribe-failed', 'whisper failed'],
} as const satisfies Record<string, [reason: TranscriptionProblem, message: string]>

const overlaps = (a: ManifestCaption, b: ManifestCaption) => a.startSec < b.endSec && b.startSec < a.endSec

/** New lines take the place of the old ones, except where the player has had a hand in them. */
function mergeCues(stored: readonly ManifestCaption[], heard: readonly ManifestCaption[], durationSec: number) {
  const edited = stored.filter((cue) => cue.edited)
  const fresh = clampCuesToClip(heard, durationSec || Infinity).filter(
    (cue) => !edited.some((other) => overlaps(cue, other)),
  )
  return [...edited, ...fresh].toSorted((a, b) => a.startSec - b.startSec || a.endSec - b.endSec)
}

export function createTranscriptions(options: TranscriptionsOptions): Transcriptions {
  const { clips, ffmpegPath, tool, models } = options
  const makeFolder = createJobFolders(join(options.userData, 'whisper-work'))
  const listener = createSpeechListener()
  const running = new Map<string, { stop: AbortController; ended: Promise<unknown> }>()

  async function prepareModel(
    model: SpeechModel,
    signal: AbortSignal,
    report: (phase: TranscriptionProgress['phase'], fraction: number) => void,
  ) {
    if (!(await models.verifyModel(model))) report('downloading-model', 0)
    const onProgress = ({ fraction }: DownloadProgress) => report('downloading-model', fraction)
    const modelPath = await models.ensureModel(model, { signal, onProgress })
    const vadModelPath = tool.whisperVadModelPath() ?? (await models.ensureSpeechFinder(signal))
    return { modelPath, vadModelPath, dtwPreset: model.dtwPreset }
  }

  async function store(clip: LibraryClip, seen: FilePrint | undefined, heard: readonly ManifestCaption[], sec: number) {
    const isSame = () => isSamePrint(seen, fingerprint(clip.filePath))
    const manifest = await clips.changeManifest(clip, ({ captions }) =>
      isSame() ? { captions: mergeCues(captions, heard, sec) } : undefined,
    )
    if (manifest) return manifest.captions
    if (isSame()) throw new Error('the captions could not be stored')
    return undefined
  }

  /** The captions as `store` would leave them, without storing them. */
  async function merge(
    { filePath }: LibraryClip,
    seen: FilePrint | undefined,
    heard: readonly ManifestCaption[],
    sec: number,
  ) {
    const manifest = clips.readManifest(filePath)
    return manifest && isSamePrint(seen, fingerprint(filePath)) ? mergeCues(manifest.captions, heard, sec) : undefined
  }

  async function run(clip: LibraryClip, audio: TranscribedAudio | undefined, take: typeof store, signal: AbortSignal) {
    const { filePath } = clip
    const seen = fingerprint(filePath)
    const manifest = clips.readManifest(filePath)
    if (!tool.hasWhisperTool()) return refused('whisper-missing')
    const ffmpeg = ffmpegPath()
    if (!ffmpeg) return refused('audio-extract-failed')
    if (!manifest) return refused('no-manifest')
    const voice = findVoiceTrack(filePath, manifest.tracks, audio)
    if (!voice) return refused('no-isolated-mic')
    if (voice.kind === 'mix' && !(await hasSound(ffmpeg, filePath)))
      return { ok: true, cues: manifest.captions } as const
    const speechModel = options.model()
    if (!speechModel) return refused('model-unavailable')
    const durationSec = clip.durationSec || manifest.capture.durationSec
    const report = (phase: TranscriptionProgress['phase'], fraction?: number) =>
      options.onProgress(defined({ clipBasename: manifest.clipBasename, phase, fraction }))

    let step: keyof typeof STEPS = 'tool'
    let folder: string | undefined
    try {
      report('preparing')
      const toolPath = await tool.ensureWhisperTool({ signal, onProgress: (share) => report('preparing', share) })
      step = 'model'
      const model = await prepareModel(speechModel, signal, report)

      step = 'voice'
      report('extracting-audio')
      folder = await makeFolder()
      const wavFile = join(folder, 'voice.wav')
      if (voice.kind === 'mic') void checkMicrophoneLevel(ffmpeg, voice, durationSec, signal).catch(() => {}) // only the log misses it
      await extractVoice(ffmpeg, voice, wavFile, durationSec, signal)

      step = 'speech'
      report('transcribing', 0)
      const { cues, speechSec } = await listener.listen(
        {
          ...model,
          ffmpegPath: ffmpeg,
          toolPath,
          wavFile,
          durationSec,
          workFolder: folder,
          language: options.language(),
          prompt: speechPrompt(manifest.game?.name),
          mayUseCard: !options.isPlaying(),
        },
        { signal, onProgress: (share) => report('transcribing', share) },
      )
      signal.throwIfAborted()
      const facts = { source: voice.kind, clipSec: durationSec, speechSec: Number(speechSec.toFixed(1)) }
      console.log('[captions] transcribed', { ...facts, lines: cues.length })
      const taken = await take(clip, seen, cues, durationSec)
      if (!taken) return refused('clip-changed')
      report('done', 1)
      return { ok: true, cues: taken } as const
    } catch (error) {
      if (signal.aborted) return refused('cancelled')
      const [reason, message] = STEPS[step]
      console.warn(`[captions] ${message}`, error)
      return refused(reason)
    } finally {
      if (folder) await rm(folder, { recursive: true, force: true }).catch(() => {}) // the next start takes it
    }
  }

  async function start(clip: LibraryClip, audio: TranscribedAudio | undefined, take: typeof store) {
    if (running.has(clip.filePath)) return refused('already-running')
    const stop = new AbortController()
    const job = clips.readClip(clip.id, (gone) => {
      const latest = clips.findClip(clip.id) ?? clip // it may just have been cut
      return run(latest, audio, take, AbortSignal.any([stop.signal, gone]))
    })
    running.set(clip.filePath, { stop, ended: job.catch(() => {}) })
    try {
      return await job
    } finally {
      running.delete(clip.filePath)
    }
  }

  return {
    transcribe: (clip, audio) => start(clip, audio, store),
    hear: (clip, audio) => start(clip, audio, merge),
    isRunning: (clipPath) => (clipPath === undefined ? running.size > 0 : running.has(clipPath)),
    ended: async (clipPath) => running.get(clipPath)?.ended,
    cancel(clipPath) {
      running.get(clipPath)?.stop.abort()
      return running.has(clipPath)
    },
    async stop() {
      const jobs = [...running.values()]
      for (const { stop } of jobs) stop.abort()
      await Promise.all(jobs.map(({ ended }) => ended))
    },
  }
}

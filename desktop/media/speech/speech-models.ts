import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '../../../shared/message-of.ts'
import type { DownloadControls } from '../../files/download-checked.ts'
import { createPublishedFiles, type PublishedFile } from '../../files/published-files.ts'

/** A model for the speech tool. */
export interface SpeechModel extends PublishedFile {
  id: string
  /** The tool's name for the model's way of timing words. */
  dtwPreset: string
}

const PUBLISHER = 'https://huggingface.co/ggerganov/whisper.cpp/resolve/main'

export const PUBLISHED_MODELS = [
  {
    id: 'medium.en-q5_0',
    file: 'ggml-medium.en-q5_0.bin',
    address: `${PUBLISHER}/ggml-medium.en-q5_0.bin`,
    bytes: 539_225_533,
    sha256: '76733e26ad8fe1c7a5bf7531a9d41917b2adc0f20f2e4f5531688a8c6cd88eb0',
    dtwPreset: 'medium.en',
  },
  {
    id: 'medium-q5_0',
    file: 'ggml-medium-q5_0.bin',
    address: `${PUBLISHER}/ggml-medium-q5_0.bin`,
    bytes: 539_212_467,
    sha256: '19fea4b380c3a618ec4723c3eef2eb785ffba0d0538cf43f8f235e7b3b34220f',
    dtwPreset: 'medium',
  },
] as const satisfies SpeechModel[]
/** Tells speech from other sounds. */
const SPEECH_FINDER = {
  file: 'ggml-silero-v6.2.0.bin',
  address: 'https://huggingface.co/ggml-org/whisper-vad/resolve/main/ggml-silero-v6.2.0.bin',
  bytes: 885_098,
  sha256: '2aa269b785eeb53a82983a20501ddf7c1d9c48e33ab63a41391ac6c9f7fb6987',
}
/** How long its download may take. It is small, and captions work without it. */
const SPEECH_FINDER_MS = 20_000

const RETIRED_FILES = ['ggml-tiny.bin', 'ggml-base.bin', 'ggml-small.en-q8_0.bin', 'ggml-small.bin']

export interface SpeechModels {
  modelPath(model: SpeechModel): string
  /** Whether it has been downloaded. Its half a gigabyte is not read for that. */
  isInstalled(model: SpeechModel): Promise<boolean>
  /** Whether the model is there, whole and unchanged. */
  verifyModel(model: SpeechModel): Promise<boolean>
  /** Downloads the model when it is missing. Whoever asks meanwhile shares the download. */
  ensureModel(model: SpeechModel, controls?: DownloadControls): Promise<string>
  /** The model that finds where somebody speaks; undefined where it can't be had now. */
  ensureSpeechFinder(signal: AbortSignal): Promise<string | undefined>
}

export function createSpeechModels(place: { folder: string; baseUrl?: string | undefined }): SpeechModels {
  const files = createPublishedFiles(place)
  const removeRetired = () =>
    Promise.allSettled(
      RETIRED_FILES.flatMap((file) => [file, `${file}.part`]).map((file) =>
        rm(join(place.folder, file), { force: true }),
      ),
    )

  return {
    modelPath: files.pathOf,
    isInstalled: files.isThere,
    verifyModel: files.verify,
    async ensureModel(model, controls) {
      const path = await files.ensure(model, controls)
      await removeRetired()
      return path
    },
    ensureSpeechFinder: (signal) =>
      files
        .ensure(SPEECH_FINDER, { signal: AbortSignal.any([signal, AbortSignal.timeout(SPEECH_FINDER_MS)]) })
        .catch((error: unknown) => {
          console.warn('[captions] all sounds are taken for speech:', messageOf(error))
          return undefined
        }),
  }
}

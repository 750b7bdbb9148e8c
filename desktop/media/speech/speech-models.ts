import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { DownloadControls } from '../../files/download-checked.ts'
import { createPublishedFiles, type PublishedFile } from '../../files/published-files.ts'

/** What the speech tool has learned to hear. */
export interface SpeechModel extends PublishedFile {
  id: string
  /** The tool's name for the model's way of timing words. */
  dtwPreset: string
}

/** The models as they are published; whoever builds the program sets their digests. */
export const PUBLISHED_MODELS = [
  { id: 'medium.en-q5_0', file: 'ggml-medium.en-q5_0.bin', bytes: 539_225_533, dtwPreset: 'medium.en' },
  { id: 'medium-q5_0', file: 'ggml-medium-q5_0.bin', bytes: 539_212_467, dtwPreset: 'medium' },
] as const satisfies Omit<SpeechModel, 'sha256'>[]
export type SpeechModelId = (typeof PUBLISHED_MODELS)[number]['id']

const RETIRED_FILES = ['ggml-tiny.bin', 'ggml-base.bin', 'ggml-small.en-q8_0.bin', 'ggml-small.bin']

export interface SpeechModels {
  modelPath(model: SpeechModel): string
  /** Whether the model is there, whole and unchanged. */
  verifyModel(model: SpeechModel): Promise<boolean>
  /** Downloads the model when it is missing. Whoever asks meanwhile shares the download. */
  ensureModel(model: SpeechModel, controls?: DownloadControls): Promise<string>
}

export function createSpeechModels(place: { folder: string; baseUrl: string }): SpeechModels {
  const files = createPublishedFiles(place)
  const removeRetired = () =>
    Promise.allSettled(
      RETIRED_FILES.flatMap((file) => [file, `${file}.part`]).map((file) =>
        rm(join(place.folder, file), { force: true }),
      ),
    )

  return {
    modelPath: files.pathOf,
    verifyModel: files.verify,
    async ensureModel(model, controls) {
      const path = await files.ensure(model, controls)
      await removeRetired()
      return path
    },
  }
}

import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import {
  downloadChecked,
  type DownloadControls,
  type DownloadProgress,
  type ExpectedFile,
} from '../../files/download-checked.ts'
import { hashFile } from '../../files/hash-file.ts'

/** What the speech tool has learned to hear. */
export interface SpeechModel extends ExpectedFile {
  id: string
  file: string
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

interface SharedDownload {
  done: Promise<unknown>
  stop: AbortController
  listeners: Set<(progress: DownloadProgress) => void>
}

export function createSpeechModels({ folder, baseUrl }: { folder: string; baseUrl: string }): SpeechModels {
  /** Digests that matched, by path, size and time of the file. */
  const matched = new Map<string, Promise<boolean>>()
  const downloads = new Map<string, SharedDownload>()
  const modelPath = ({ file }: SpeechModel) => join(folder, file)

  async function verifyModel(model: SpeechModel) {
    const path = modelPath(model)
    const found = await stat(path).catch(() => undefined)
    if (found?.size !== model.bytes) return false
    const key = `${path}|${found.size}|${found.mtimeMs}|${model.sha256}`
    const checking = matched.get(key) ?? hashFile(path).then((digest) => digest === model.sha256)
    matched.set(key, checking)
    const isSame = await checking.catch(() => false)
    if (!isSame) matched.delete(key)
    return isSame
  }

  function startDownload(model: SpeechModel): SharedDownload {
    const stop = new AbortController()
    const listeners: SharedDownload['listeners'] = new Set()
    const onProgress = (progress: DownloadProgress) => {
      for (const listener of listeners) listener(progress)
    }
    const url = `${baseUrl.replace(/\/$/, '')}/${encodeURIComponent(model.file)}`
    const done = downloadChecked(url, modelPath(model), model, { signal: stop.signal, onProgress }).then(removeRetired)
    const download = { done, stop, listeners }
    const forget = () => {
      if (downloads.get(model.id) === download) downloads.delete(model.id)
    }
    done.then(forget, forget)
    downloads.set(model.id, download)
    return download
  }

  const removeRetired = () =>
    Promise.allSettled(
      RETIRED_FILES.flatMap((file) => [file, `${file}.part`]).map((file) => rm(join(folder, file), { force: true })),
    )

  async function runningDownload(model: SpeechModel) {
    let download = downloads.get(model.id)
    while (download?.stop.signal.aborted) {
      await download.done.catch(() => {}) // it still cleans up after itself
      download = downloads.get(model.id)
    }
    return download ?? startDownload(model)
  }

  /** Waits with the others; when the last of them leaves, the download ends. */
  async function shareDownload(model: SpeechModel, { signal, onProgress = () => {} }: DownloadControls) {
    const download = await runningDownload(model)
    const listener = (progress: DownloadProgress) => onProgress(progress)
    const waiting = new AbortController()
    download.listeners.add(listener)
    const left = new Promise<never>((_, reject) => {
      const leave = () => reject(new Error('the download was cancelled'))
      if (signal?.aborted) leave()
      signal?.addEventListener('abort', leave, { signal: waiting.signal })
    })
    try {
      await Promise.race([download.done, left])
    } finally {
      waiting.abort()
      download.listeners.delete(listener)
      if (download.listeners.size === 0) download.stop.abort()
    }
  }

  return {
    modelPath,
    verifyModel,
    async ensureModel(model, controls = {}) {
      if (await verifyModel(model)) await removeRetired()
      else await shareDownload(model, controls)
      return modelPath(model)
    },
  }
}

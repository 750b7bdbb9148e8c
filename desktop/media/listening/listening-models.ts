import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { z } from 'zod'
import { createPublishedFiles, fileDigest, type PublishedFile } from '../../files/published-files.ts'

const SOUND_PUBLISHER = 'https://huggingface.co/audiomagic/yamnet-onnx/resolve/f25b741c2f0bdc6d7e6db24b5fddda23347dbafd'
const WORD_PUBLISHER = 'https://github.com/dscripka/openWakeWord/releases/download/v0.5.1'

/** The models that tell sounds apart, as they are published. */
const PUBLISHED = {
  /** Says which of 521 kinds of sound it hears. */
  classifier: { file: 'yamnet.onnx', address: `${SOUND_PUBLISHER}/yamnet.onnx`, bytes: 16_093_355 },
  laughter: { file: 'laughter.onnx', bytes: 362_287_206 },
  melspectrogram: {
    file: 'wake-word/melspectrogram.v0.5.1.onnx',
    address: `${WORD_PUBLISHER}/melspectrogram.onnx`,
    bytes: 1_087_958,
  },
  embedding: {
    file: 'wake-word/embedding_model.v0.5.1.onnx',
    address: `${WORD_PUBLISHER}/embedding_model.onnx`,
    bytes: 1_326_578,
  },
  /** Knows the words that save a clip. */
  phrase: { file: 'wake-word/kestova_clip_that.v1.onnx', bytes: 214_396 },
}
type ListeningModel = keyof typeof PUBLISHED

const digest = fileDigest.optional()
const modelList = z.strictObject({
  classifier: digest,
  laughter: digest,
  melspectrogram: digest,
  embedding: digest,
  phrase: digest,
} satisfies Record<ListeningModel, unknown>)
export type ListeningModelList = z.infer<typeof modelList>

/** A file in which whoever builds the program lists the models that it may use. */
const BUILD_LIST = join(import.meta.dirname, 'listening-models.json')

export const readModelList = (path = process.env['KESTOVA_LISTENING_MODELS'] || BUILD_LIST): ListeningModelList =>
  modelList.parse(JSON.parse(readFileSync(path, 'utf8')))

export interface ListeningModels {
  /** Whether this build has the model; no other is fetched or run. */
  isNamed(name: ListeningModel): boolean
  pathOf(name: ListeningModel): string
  /** The size of its file. */
  bytesOf(name: ListeningModel): number
  /** Whether a file of the model's size is there. Quick, for the file is not read. */
  isThere(name: ListeningModel): Promise<boolean>
  /** Whether the model is there, whole and unchanged. */
  verify(name: ListeningModel): Promise<boolean>
  /** Downloads those that are missing or damaged, one after the other. */
  ensure(
    names: readonly ListeningModel[],
    controls?: { signal?: AbortSignal; onDownload?: (file: string) => void },
  ): Promise<void>
}

export function createListeningModels({
  folder,
  baseUrl,
  list = readModelList(),
  phraseModel,
}: {
  folder: string
  baseUrl?: string | undefined
  list?: ListeningModelList
  /** The file that comes with the program; the list may name another one, which is fetched. */
  phraseModel?: string
}): ListeningModels {
  const files = createPublishedFiles({ folder, baseUrl })

  function find(name: ListeningModel): PublishedFile | undefined {
    const named = list[name]
    return named && { ...PUBLISHED[name], ...named, bytes: named.bytes ?? PUBLISHED[name].bytes }
  }

  const ownFile = (name: ListeningModel) => (name === 'phrase' && !list.phrase ? phraseModel : undefined)

  return {
    isNamed: (name) => list[name] !== undefined || ownFile(name) !== undefined,
    pathOf: (name) => ownFile(name) ?? join(folder, PUBLISHED[name].file),
    bytesOf: (name) => list[name]?.bytes ?? PUBLISHED[name].bytes,
    async isThere(name) {
      if (ownFile(name)) return true
      const model = find(name)
      return model !== undefined && files.isThere(model)
    },
    async verify(name) {
      if (ownFile(name)) return true
      const model = find(name)
      return model !== undefined && files.verify(model)
    },
    async ensure(names, { signal, onDownload } = {}) {
      for (const name of names) {
        if (ownFile(name)) continue
        const model = find(name)
        if (!model) throw new Error(`this build has no ${name} model`)
        if (await files.verify(model)) continue
        onDownload?.(model.file)
        await files.ensure(model, { signal })
      }
    },
  }
}

import { join } from 'node:path'
import { createListeningModels, type ListeningModelList } from '../../../media/listening/listening-models.ts'
import { onnxModel, publish } from '../../../media/test/onnx-model.ts'

const CLASSES = 521

/** Hears this class of sound as surely as the window's highest sample is high, and no other. */
const classifierFor = (soundClass?: number) =>
  onnxModel({
    inputs: [{ name: 'waveform', shape: ['samples'] }],
    outputs: [{ name: 'scores', shape: [CLASSES] }],
    steps: [
      { operator: 'ReduceMax', from: ['waveform'], into: 'peak', with: { keepdims: 1 } },
      { operator: 'MatMul', from: ['peak', 'classes'], into: 'scores' },
    ],
    weights: {
      classes: {
        shape: [1, CLASSES],
        values: Array.from({ length: CLASSES }, (_, index) => (index === soundClass ? 1 : 0)),
      },
    },
  })

/** The highest sample of each row, as far as the row is filled. */
const laughterModel = onnxModel({
  inputs: [
    { name: 'waveform', shape: ['rows', 64_000] },
    { name: 'n_valid', shape: ['rows'], type: 'int64' },
  ],
  outputs: [{ name: 'clip_prob', shape: ['rows'] }],
  steps: [
    { operator: 'ReduceMax', from: ['waveform'], into: 'peak', with: { axes: [1], keepdims: 0 } },
    { operator: 'Cast', from: ['n_valid'], into: 'count', with: { to: 1 } },
    { operator: 'Div', from: ['count', 'whole'], into: 'filled' },
    { operator: 'Mul', from: ['peak', 'filled'], into: 'clip_prob' },
  ],
  weights: { whole: { shape: [1], values: [64_000] } },
})

/** Small models in place of those that are published, as if they had been downloaded. */
export function soundModels(
  folder: string,
  { soundClass, withLaughter = false }: { soundClass?: number; withLaughter?: boolean } = {},
) {
  const list: ListeningModelList = { classifier: publish(join(folder, 'yamnet.onnx'), classifierFor(soundClass)) }
  if (withLaughter) list.laughter = publish(join(folder, 'laughter.onnx'), laughterModel)
  return createListeningModels({ folder, baseUrl: 'http://127.0.0.1:9', list })
}

import onnx from 'onnxruntime-node'

/** Loads a model that leaves the processor to the game. */
export const loadModel = (path: string) =>
  onnx.InferenceSession.create(path, { intraOpNumThreads: 1, interOpNumThreads: 1 })

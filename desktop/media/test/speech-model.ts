/*
 * Turns `LINES` into the binary file of a speech model and can put that file into a program's data
 * folder. `LINES` gives `WORDS`, whose positions are the token numbers, and both give `CHAIN`, the
 * full token sequence from start to end. Apart from the gains of the norms, only the decoder's
 * token embedding and its mlp get weights that aren't zero, and these encode `CHAIN`. The file has
 * no index, so the order of the writing calls is the file format: header, filters, words, then
 * tensors.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Writes a valid speech model of a few megabytes that hears nothing: whatever the recording, its transcript is `LINES`.
 * Its decoder turns each token into the next of a fixed chain.
 */
export function writeSpeechModel(path: string): void {
  const chunks: Buffer[] = []
  const numbers = (...values: number[]) => chunks.push(Buffer.from(Int32Array.from(values).buffer))
  // The length counts bytes, not characters, so a word outside ASCII would still be framed
  // correctly.
  const text = (value: string) => {
    numbers(Buffer.byteLength(value))
    chunks.push(Buffer.from(value))
  }

  // `values` is sparse: flat positions with their numbers, everything else staying at `fill`. A
  // half-precision tensor ignores `fill` and starts from zero.
  function tensor(name: string, shape: number[], half: boolean, values: Values = {}, fill = 0) {
    const length = shape.reduce((product, side) => product * side, 1)
    const data = half ? new Uint16Array(length) : new Float32Array(length).fill(fill)
    for (const [index, value] of Object.entries(values)) data[Number(index)] = half ? halfFloat(value) : value
    // The first side of a shape runs fastest in the data, so a position is row * first side +
    // column.
    numbers(shape.length, Buffer.byteLength(name), half ? 1 : 0, ...shape)
    chunks.push(Buffer.from(name), Buffer.from(data.buffer))
  }
  const norm = (name: string, gain = 1) => {
    tensor(`${name}.weight`, [WIDTH], false, {}, gain)
    tensor(`${name}.bias`, [WIDTH], false)
  }
  // With all its weights at zero, attention adds nothing to a token. In the decoder's
  // cross-attention, this is what keeps the recording from influencing the words.
  const attention = (name: string) => {
    for (const matrix of ['query', 'key', 'value', 'out']) {
      tensor(`${name}.${matrix}.weight`, [WIDTH, WIDTH], true)
      if (matrix !== 'key') tensor(`${name}.${matrix}.bias`, [WIDTH], false)
    }
  }
  const layers = (name: string, { enter = {}, threshold = {}, leave = {} }: Record<string, Values> = {}) => {
    tensor(`${name}.0.weight`, [WIDTH, 4 * WIDTH], true, enter)
    tensor(`${name}.0.bias`, [4 * WIDTH], false, threshold)
    tensor(`${name}.2.weight`, [4 * WIDTH, WIDTH], true, leave)
    tensor(`${name}.2.bias`, [WIDTH], false)
  }

  numbers(0x67676d6c, VOCABULARY, 1500, WIDTH, 1, 1, 448, WIDTH, 1, 1, MEL_BANDS, 1, MEL_BANDS, 201)
  chunks.push(Buffer.alloc(MEL_BANDS * 201 * 4))
  numbers(WORDS.length)
  for (const word of WORDS) text(word)

  tensor('encoder.positional_embedding', [WIDTH, 1500], false)
  tensor('encoder.conv1.weight', [3, MEL_BANDS, WIDTH], true)
  tensor('encoder.conv1.bias', [1, WIDTH], false)
  tensor('encoder.conv2.weight', [3, WIDTH, WIDTH], true)
  tensor('encoder.conv2.bias', [1, WIDTH], false)
  norm('encoder.ln_post')
  norm('encoder.blocks.0.mlp_ln')
  layers('encoder.blocks.0.mlp')
  norm('encoder.blocks.0.attn_ln')
  attention('encoder.blocks.0.attn')

  // The position in the chain serves as a coordinate: each token gets a 1 in its own column. The
  // chain has 13 tokens and must not outgrow `WIDTH`.
  const embedding: Values = {}
  const next: Record<'enter' | 'threshold' | 'leave', Values> = { enter: {}, threshold: {}, leave: {} }
  for (const [index, token] of CHAIN.entries()) {
    // A token that came twice would have two ones in its row and two successors.
    embedding[token * WIDTH + index] = 1
    // A normalised row has about 7.9 in its own column and -0.13 elsewhere. Neuron `index` thus
    // gets 4 * 7.9 - 8, about 24, while the others stay near -8 and are silenced by the
    // activation.
    next.enter[index * WIDTH + index] = 4
    next.threshold[index] = -8
    // The active neuron writes to the column of the next token, about 4 * 24 = 95, which drowns
    // the 1 of the current token. The last token has no successor.
    if (index + 1 < CHAIN.length) next.leave[(index + 1) * 4 * WIDTH + index] = 4
  }
  tensor('decoder.positional_embedding', [WIDTH, 448], false)
  tensor('decoder.token_embedding.weight', [WIDTH, VOCABULARY], true, embedding)
  norm('decoder.ln', 3)
  norm('decoder.blocks.0.mlp_ln')
  layers('decoder.blocks.0.mlp', next)
  norm('decoder.blocks.0.attn_ln')
  attention('decoder.blocks.0.attn')
  norm('decoder.blocks.0.cross_attn_ln')
  attention('decoder.blocks.0.cross_attn')
  writeFileSync(path, Buffer.concat(chunks))
}

/** Lays such a model into a program's folder in the place of the usual one. Answers the environment that allows it. */
export function laySpeechModel(userData: string): { KESTOVA_SPEECH_MODELS: string } {
  const folder = join(userData, 'whisper-models')
  const file = join(folder, 'ggml-medium.en-q5_0.bin')
  mkdirSync(folder, { recursive: true })
  writeSpeechModel(file)
  // Hash and size come from the file as it lies on disk.
  const model = readFileSync(file)
  const sha256 = createHash('sha256').update(model).digest('hex')
  return { KESTOVA_SPEECH_MODELS: JSON.stringify({ 'medium.en-q5_0': { sha256, bytes: model.length } }) }
}

type Values = Record<number, number>

/** What the model hears; no word may come twice. */
export const LINES = [
  { fromSec: 0, toSec: 1.4, words: [' Oh', ' nice', ' shot', '!'] },
  { fromSec: 1.5, toSec: 2.6, words: [' Clip', ' that', '.'] },
]

const VOCABULARY = 51_864
const WIDTH = 64
const MEL_BANDS = 80
const END_TOKEN = 50_256
const START_TOKEN = 50_257
const TIME_ZERO_TOKEN = 50_363
/**
 * The blank takes token 0, so ' Oh' is 1 and the last '.' is 7.
 */
const WORDS = [' ', ...LINES.flatMap(({ words }) => words)]
/**
 * One step is 0.02 seconds: 1.4 is 70 steps and gives 50433. Rounding removes the error of the
 * division.
 */
const timeToken = (sec: number) => TIME_ZERO_TOKEN + Math.round(sec / 0.02)
const CHAIN = [
  START_TOKEN,
  ...LINES.flatMap(({ fromSec, toSec, words }) => [
    timeToken(fromSec),
    ...words.map((word) => WORDS.indexOf(word)),
    timeToken(toSec),
  ]),
  END_TOKEN,
]

/** Good for the small whole numbers above. */
function halfFloat(value: number) {
  // Zero has no exponent to convert; the formula below would make it negative.
  if (value === 0) return 0
  const bits = new DataView(new ArrayBuffer(4))
  bits.setFloat32(0, value)
  const single = bits.getUint32(0)
  // Moves sign, exponent and leading fraction bits into 16 bits. The exponent's offset falls from
  // 127 to 15, hence 112: for 4, 129 becomes 17 and the result is 0x4400.
  return ((single >>> 16) & 0x8000) | ((((single >>> 23) & 255) - 112) << 10) | ((single >>> 13) & 0x3ff)
}

import { createHash } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** What goes into a model or comes out. A side of unknown length has a name in place of its number. */
interface OnnxValue {
  name: string
  shape: readonly (number | string)[]
  type?: 'float' | 'int64'
}

export interface OnnxModel {
  inputs: readonly OnnxValue[]
  outputs: readonly OnnxValue[]
  /** In the order in which they are worked out. */
  steps: readonly OnnxStep[]
  /** The numbers that the steps use, by name. */
  weights?: Readonly<Record<string, { shape: readonly number[]; values: readonly number[]; type?: 'float' | 'int64' }>>
}

/** `into` is worked out by an operator of ONNX from values and weights. */
interface OnnxStep {
  operator: string
  from: readonly string[]
  into: string
  with?: Readonly<Record<string, number | readonly number[]>>
}

const TYPES = { float: 1, int64: 7 }
const WHOLE_NUMBER = 2
const WHOLE_NUMBERS = 7
const OPERATOR_SET = 13
const FORMAT_VERSION = 8

type Field = [number: number, value: number | string | Buffer]

/** Protocol buffers: each field is its number with a kind, then a number or a length with bytes. */
function message(...fields: readonly Field[]): Buffer {
  const parts = fields.map(([number, value]) => {
    if (typeof value === 'number') return Buffer.concat([varint(number * 8), varint(value)])
    const bytes = Buffer.from(value)
    return Buffer.concat([varint(number * 8 + 2), varint(bytes.length), bytes])
  })
  return Buffer.concat(parts)
}

function varint(value: number): Buffer {
  const bytes: number[] = []
  let rest = BigInt.asUintN(64, BigInt(value))
  for (; rest > 127n; rest >>= 7n) bytes.push(Number(rest & 127n) | 128)
  return Buffer.from([...bytes, Number(rest)])
}

const each = <Item>(field: number, items: readonly Item[], encode: (item: Item) => Field[1]) =>
  items.map((item): Field => [field, encode(item)])

const valueInfo = ({ name, shape, type = 'float' }: OnnxValue) => {
  const sides = each(1, shape, (side) => message(typeof side === 'number' ? [1, side] : [2, side]))
  return message([1, name], [2, message([1, message([1, TYPES[type]], [2, message(...sides)])])])
}

const attribute = ([name, value]: [string, number | readonly number[]]) =>
  typeof value === 'number'
    ? message([1, name], [3, value], [20, WHOLE_NUMBER])
    : message([1, name], ...each(8, value, (number) => number), [20, WHOLE_NUMBERS])

const node = ({ operator, from, into, with: attributes = {} }: OnnxStep) =>
  message(...each(1, from, (name) => name), [2, into], [4, operator], ...each(5, Object.entries(attributes), attribute))

/** A small model for tests, as the file that a real one would be. */
export function onnxModel({ inputs, outputs, steps, weights = {} }: OnnxModel): Buffer {
  const tensors = Object.entries(weights).map(([name, { shape, values, type = 'float' }]) => {
    const numbers = type === 'float' ? Float32Array.from(values) : BigInt64Array.from(values, BigInt)
    return message(...each(1, shape, (side) => side), [2, TYPES[type]], [8, name], [9, Buffer.from(numbers.buffer)])
  })
  const graph = message(
    ...each(1, steps, node),
    [2, 'model'],
    ...each(5, tensors, (tensor) => tensor),
    ...each(11, inputs, valueInfo),
    ...each(12, outputs, valueInfo),
  )
  return message([1, FORMAT_VERSION], [7, graph], [8, message([2, OPERATOR_SET])])
}

/** Writes a published file and answers how a list of models names it. */
export function publish(path: string, content: Buffer) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return { sha256: createHash('sha256').update(content).digest('hex'), bytes: content.length }
}

import { type Document, Lexer, LineCounter, parseDocument, Parser } from 'yaml'
import { isRecord } from '../is-record.ts'
import { type StylePack, StylePackError, validateStylePack } from './pack.ts'

/** Templates are kept, sent and published as YAML. */

export const MAX_STYLE_PACK_BYTES = 64 * 1024
/** Aliases could make a small text huge. */
export const STYLE_PACK_PARSE_OPTIONS = { merge: false, maxAliasCount: 0, logLevel: 'error' } as const

/** Far deeper than any template. */
const MAX_DEPTH = 64
/** In one list or record. No template needs a tenth of them, and each key is compared with all others. */
const MAX_ITEMS = 1000
/** Words, signs and gaps. The largest template that the editor makes has 22,000. */
const MAX_PIECES = 40_000

export const stylePackByteLength = (source: string) => new TextEncoder().encode(source).byteLength

export const loadStylePackYaml = (source: string): StylePack => parseStylePackDocument(source).pack

/** Also gives the text's own tree, with its comments and its order. */
export function parseStylePackDocument(source: string): { document: Document.Parsed; pack: StylePack } {
  if (stylePackByteLength(source) > MAX_STYLE_PACK_BYTES)
    throw new StylePackError(`template is larger than ${MAX_STYLE_PACK_BYTES} bytes`)
  const { merge, maxAliasCount, logLevel } = STYLE_PACK_PARSE_OPTIONS
  if (isTooMuch(source)) throw new StylePackError('template is not valid YAML')
  const lineCounter = new LineCounter()
  // To show each of thousands of mistakes in its line would take seconds.
  const document = parseDocument(source, { merge, logLevel, lineCounter, prettyErrors: false })
  const [problem] = document.errors
  if (problem) {
    const { line, col } = lineCounter.linePos(problem.pos[0])
    throw new StylePackError(`template is not valid YAML: ${problem.message} at line ${line}, column ${col}`)
  }
  const value = plainValue(() => document.toJS({ maxAliasCount }))
  if (!isRecord(value)) throw new StylePackError('template must be a YAML mapping')
  return { document, pack: validateStylePack(value) }
}

/** To read such a text could take seconds, or more of the stack than there is, and end the whole program. */
function isTooMuch(source: string): boolean {
  const parser = new Parser()
  let pieces = 0
  for (const piece of new Lexer().lex(source)) {
    Array.from(parser.next(piece))
    pieces += 1
    const inner = parser.stack.at(-1)
    const items = inner && 'items' in inner ? inner.items.length : 0
    if (parser.stack.length > MAX_DEPTH || items > MAX_ITEMS || pieces > MAX_PIECES) return true
  }
  return false
}

function plainValue(read: () => unknown): unknown {
  try {
    return read()
  } catch {
    throw new StylePackError('template is not valid YAML')
  }
}

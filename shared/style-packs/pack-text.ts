import { type Document, Lexer, parseDocument, Parser } from 'yaml'
import { isRecord } from '../is-record.ts'
import { type StylePack, StylePackError, validateStylePack } from './pack.ts'

/** Templates are kept, sent and published as YAML. */

export const MAX_STYLE_PACK_BYTES = 64 * 1024
/** Aliases could make a small text huge. */
export const STYLE_PACK_PARSE_OPTIONS = { merge: false, maxAliasCount: 0, logLevel: 'error' } as const

/** Far deeper than any template. */
const MAX_DEPTH = 64

export const stylePackByteLength = (source: string) => new TextEncoder().encode(source).byteLength

export const loadStylePackYaml = (source: string): StylePack => parseStylePackDocument(source).pack

/** Also gives the text's own tree, with its comments and its order. */
export function parseStylePackDocument(source: string): { document: Document.Parsed; pack: StylePack } {
  if (stylePackByteLength(source) > MAX_STYLE_PACK_BYTES)
    throw new StylePackError(`template is larger than ${MAX_STYLE_PACK_BYTES} bytes`)
  const { merge, maxAliasCount, logLevel } = STYLE_PACK_PARSE_OPTIONS
  if (isTooDeep(source)) throw new StylePackError('template is not valid YAML')
  const document = parseDocument(source, { merge, logLevel })
  const [problem] = document.errors
  if (problem) throw new StylePackError(`template is not valid YAML: ${problem.message}`)
  const value = plainValue(() => document.toJS({ maxAliasCount }))
  if (!isRecord(value)) throw new StylePackError('template must be a YAML mapping')
  return { document, pack: validateStylePack(value) }
}

/** To read such a text could take more of the stack than there is, and end the whole program. */
function isTooDeep(source: string): boolean {
  const parser = new Parser()
  for (const lexeme of new Lexer().lex(source)) {
    Array.from(parser.next(lexeme))
    if (parser.stack.length > MAX_DEPTH) return true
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

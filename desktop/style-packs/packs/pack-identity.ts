import { isMap, isScalar, parseDocument, stringify } from 'yaml'
import type { InvalidPack } from '../../../shared/bridge/style-packs.ts'
import { type StylePack, StylePackError } from '../../../shared/style-packs/pack.ts'
import { loadStylePackYaml, STYLE_PACK_PARSE_OPTIONS } from '../../../shared/style-packs/pack-text.ts'

/** Gives a template another id or name within its text, where every other letter stays as it is. */

export const invalidPack = (error: unknown): InvalidPack => ({
  ok: false,
  reason: 'invalid',
  issues: error instanceof StylePackError ? error.issues : [String(error)],
})

type Field = 'id' | 'name'

const cannotRewrite = (field: Field) => new StylePackError(`${field}: this pack’s ${field} could not be rewritten`)

function withField(source: string, field: Field, value: string): string {
  const { contents } = parseDocument(source, { ...STYLE_PACK_PARSE_OPTIONS })
  const node = isMap(contents) ? contents.get(field, true) : undefined
  if (!isMap(contents) || !isScalar(node) || !node.range) throw cannotRewrite(field)
  const [start, end] = node.range
  const lineEnd = /[\r\n]*$/.exec(source.slice(start, end))?.[0] ?? ''
  // Within braces a comma would end the value.
  const written = contents.flow ? JSON.stringify(value) : stringify(value, { lineWidth: 0 }).trimEnd()
  return source.slice(0, start) + written + lineEnd + source.slice(end)
}

/** Fails with a `StylePackError` when the text does not allow it. */
export function rewritePackIdentity(source: string, id: string, name?: string): { source: string; pack: StylePack } {
  const renamed = withField(source, 'id', id)
  const rewritten = name === undefined ? renamed : withField(renamed, 'name', name)
  const pack = loadStylePackYaml(rewritten)
  if (pack.id !== id) throw cannotRewrite('id')
  if (name !== undefined && pack.name !== name.trim()) throw cannotRewrite('name')
  return { source: rewritten, pack }
}

/*
 * Turns a template into YAML, either from scratch or by editing the parsed tree of the existing
 * text. In both cases new elements, sounds and rules pass through `stripDefaults`, which compares
 * them with defaults that come from the schemas. For an edit, `createMerge` walks the tree
 * together with the new, saved and default values and reuses nodes where it can, because comments
 * and formatting are attached to them.
 */
import {
  type Document,
  Document as YamlDocument,
  isMap,
  isScalar,
  isSeq,
  type Node,
  visit,
  type YAMLMap,
  type YAMLSeq,
} from 'yaml'
import { isRecord } from '../../../../shared/is-record.ts'
import {
  elementSchema,
  type PackElement,
  type PackSound,
  type PackTrigger,
  soundSchema,
  type StylePack,
  triggerSchema,
} from '../../../../shared/style-packs/pack.ts'
import { parseStylePackDocument } from '../../../../shared/style-packs/pack-text.ts'
import { isSame } from './merge-edits.ts'
import { newPackDocument } from './pack-edits.ts'

/**
 * Templates as text, because people also read and write them. A new one only contains what differs from the defaults. A
 * stored one keeps its comments, order and formatting, and only changes where the player has changed something.
 */

const isEmpty = (value: unknown) => isRecord(value) && Object.keys(value).length === 0
const without = (record: object, ...names: readonly string[]) =>
  Object.fromEntries(Object.entries(record).filter(([name]) => !names.includes(name)))

/**
 * The schema fills in the defaults of a minimal rule. The required fields are taken out again,
 * because otherwise a rule for the whole clip would equal the sample and lose its `on`.
 */
const triggerDefaults = without(triggerSchema.parse({ elementIds: ['a'], on: { wholeClip: true } }), 'elementIds', 'on')
const soundDefaults = without(
  soundSchema.parse({ id: 'a', name: 'A', sound: { kestovaSound: 'a' } }),
  'id',
  'name',
  'sound',
)

/** The values of an element whose text only contains the necessary fields. */
function elementDefaults(element: PackElement): object {
  const { id, name, type } = element
  // The schema completes this minimal element, so the defaults fit its type. The fields copied
  // here are removed from the result below, which means that they are always written.
  const least = {
    id,
    name,
    type,
    ...('icon' in element && { icon: element.icon }),
    ...('assetId' in element && { assetId: element.assetId }),
    ...('text' in element && { text: { content: element.text.content } }),
  }
  const { data } = elementSchema.safeParse(least)
  // Without a valid minimal element nothing is known to be a default, so no field is left out for
  // equalling one.
  if (!data) return {}
  const defaults = without(data, 'id', 'name', 'type', 'icon', 'assetId')
  return 'text' in data ? { ...defaults, text: without(data.text, 'content') } : defaults
}

/** Removes everything that equals the defaults. */
export function stripDefaults(value: unknown, defaults: unknown): unknown {
  // Only maps are compared field by field; a list or a single value is kept whole. With the
  // defaults `{ a: 1, b: { c: 2, d: 3 } }`, the value `{ a: 1, b: { c: 2, d: 4 } }` becomes `{ b:
  // { d: 4 } }`.
  if (!isRecord(value) || !isRecord(defaults)) return value
  const kept = Object.entries(value).flatMap(([name, field]) => {
    if (isSame(field, defaults[name])) return []
    const stripped = stripDefaults(field, defaults[name])
    return isEmpty(stripped) ? [] : [[name, stripped]]
  })
  return Object.fromEntries(kept)
}

const writeElement = (element: PackElement) => stripDefaults(element, elementDefaults(element))
const writeSound = (sound: PackSound) => stripDefaults(sound, soundDefaults)
const writeTrigger = (trigger: PackTrigger) => stripDefaults(trigger, triggerDefaults)

export function writeStylePackYaml(pack: StylePack): string {
  const { id, name, schemaVersion, elements, sounds, triggers } = pack
  // Only the settings of this document are compared, so its name doesn't matter.
  const usual = newPackDocument('')
  const settings = (['tokens', 'captions', 'facecam', 'clip', 'maxOverlays', 'maxSounds', 'format'] as const).flatMap(
    (field) => {
      const stripped = stripDefaults(pack[field], usual[field])
      // `stripDefaults` returns a plain number or string as it is, so a `maxOverlays` of 6 is only
      // left out because of the direct comparison.
      return isSame(pack[field], usual[field]) || isEmpty(stripped) ? [] : [[field, stripped] as const]
    },
  )
  // The order of these fields is their order in the text. A template with only sounds gets no
  // `elements`, and one with neither gets an empty list.
  return new YamlDocument({
    id,
    name,
    schemaVersion,
    ...Object.fromEntries(settings),
    ...((elements.length > 0 || sounds.length === 0) && { elements: elements.map(writeElement) }),
    ...(sounds.length > 0 && { sounds: sounds.map(writeSound) }),
    triggers: triggers.map(writeTrigger),
  }).toString()
}

/** `source` is the stored text, and `saved` the template that it contains. Returns the text for `pack`. */
export function rewriteStylePackYaml(source: string, saved: StylePack, pack: StylePack): string {
  const { document } = parseStylePackDocument(source)
  // Without a map at the top there are no fields to update, so the whole template is written,
  // including its defaults.
  if (!isMap(document.contents)) return new YamlDocument(pack).toString()
  // This has to come before the merge, because it records the values that the brackets had in the
  // stored text.
  keepFlowStyle(document, source)
  // No defaults are passed for the top level. A setting that the text lacks is compared with its
  // value in `saved` instead.
  createMerge(document).map(document.contents, pack, saved, undefined, [])
  // A line width of 0 prevents long lines from being folded. The indentation follows the first
  // indented line that isn't a comment, and lists stay unindented if a `- ` stands at the start of
  // the line right after a top-level key.
  const written = document.toString({
    lineWidth: 0,
    indent: /^( +)[^\s#]/m.exec(source)?.[1]?.length ?? 2,
    indentSeq: !/^[\w-]+:[^\n]*\n- /m.test(source),
  })
  // Reused text in brackets may already contain `\r\n`. The optional `\r` in the pattern keeps
  // that from becoming `\r\r\n`.
  return source.includes('\r\n') ? written.replaceAll(/\r?\n/g, '\r\n') : written
}

/**
 * Keeps lists and maps in brackets as they were written, even over several lines. If one is changed, it keeps its
 * spaces: `[a, b]` or `[ a, b ]`.
 */
function keepFlowStyle(document: Document.Parsed, source: string) {
  visit(document, {
    Collection(_, node) {
      if (!node.flow || !node.range) return
      const text = source.slice(node.range[0], node.range[1])
      const before = node.toJS(document) as unknown
      // The comment may be before the closing bracket, after it, or both.
      const comments = node.comment?.split('\n') ?? []
      const inside = comments.filter((comment) => text.includes(`#${comment}`))
      // The parser joins comments from inside and after the brackets. If there are both, the
      // original text can't be reused: the inner ones would appear twice, or the outer ones would
      // be lost.
      const isWhole = inside.length === 0 || inside.length === comments.length
      const write = node.toString.bind(node)
      node.toString = (context, onComment, ...rest) => {
        if (isWhole && isSame(node.toJS(document), before)) {
          // Tells the printer that the comment is already part of the returned text, so that it
          // isn't added again.
          if (inside.length > 0) onComment?.()
          return text
        }
        // `{ widthUnits: 6 }` gives a space and `[star, title]` gives none. The context is copied
        // so that the padding doesn't affect what is printed afterwards.
        const padding = { flowCollectionPadding: text[1] === ' ' ? ' ' : '' }
        return write(context && Object.assign({}, context, padding), onComment, ...rest)
      }
    },
  })
}

type Path = readonly (string | number)[]

function writeField(name: string, field: unknown, old: unknown, usual: unknown, path: Path) {
  // Only the top level has the lists with their own defaults. Elsewhere, a field without a known
  // default is compared with its saved value, so just the differences are written.
  if (path.length > 0) return stripDefaults(field, usual ?? old)
  if (name === 'elements') return (field as PackElement[]).map(writeElement)
  if (name === 'sounds') return (field as PackSound[]).map(writeSound)
  if (name === 'triggers') return (field as PackTrigger[]).map(writeTrigger)
  return stripDefaults(field, usual ?? old)
}

function createMerge(document: Document.Parsed) {
  const create = (value: unknown) => document.createNode(value)

  function map(node: YAMLMap, value: object, old: unknown, defaults: unknown, path: Path) {
    const [known, usual] = [isRecord(old) ? old : {}, isRecord(defaults) ? defaults : {}]
    for (const [name, field] of Object.entries(value)) {
      // `true` asks for the node instead of its plain value, because the node carries the comments
      // and the style.
      const existing = node.get(name, true)
      if (existing !== undefined)
        node.set(name, update(existing as Node, field, known[name], usual[name], [...path, name]))
      // Values that the text doesn't contain are defaults, which are only written if they have changed.
      else if (!isSame(field, known[name]) && !isSame(field, usual[name]))
        node.set(create(name), create(writeField(name, field, known[name], usual[name], path)))
    }
    // A field that was deleted from the template also loses its line in the text.
    node.items = node.items.filter(({ key }) => Object.hasOwn(value, isScalar(key) ? String(key.value) : String(key)))
  }

  function update(node: Node, value: unknown, old: unknown, defaults: unknown, path: Path): Node {
    if (isRecord(value) && isMap(node)) {
      map(node, value, old, defaults, path)
      return node
    }
    if (Array.isArray(value) && isSeq(node)) return list(node, value, old, path)
    if (isScalar(node) && !isRecord(value) && !Array.isArray(value)) {
      // An unchanged value keeps its spelling. For a changed one `source` has to go, because it
      // still holds the spelling of the old value.
      if (node.value !== value) {
        node.value = value
        delete node.source
      }
      return node
    }
    // The kind of value has changed, for example from a single value to a map, so the old node
    // can't be reused.
    return create(value)
  }

  function list(node: YAMLSeq, value: readonly unknown[], old: unknown, path: Path): Node {
    const before = Array.isArray(old) ? old : []
    if (path.length === 1 && path[0] === 'elements')
      return byId(node, value as PackElement[], before, elementDefaults, path)
    if (path.length === 1 && path[0] === 'sounds')
      return byId(node, value as PackSound[], before, () => soundDefaults, path)
    if (path.length === 1 && path[0] === 'triggers') {
      // Rules have no id, so each one takes over the node at its position. `node.items` is still
      // the old list while this runs.
      node.items = value.map((rule, index) => {
        const item = node.items[index]
        if (!isMap(item)) return create(writeTrigger(rule as PackTrigger))
        return update(item, rule, before[index], triggerDefaults, [...path, index])
      })
      return node
    }
    // Other lists are replaced as a whole, but only the items and not the node, so a changed
    // `[star, title]` stays in brackets.
    if (!isSame(node.toJS(document), value)) node.items = value.map(create)
    return node
  }

  /** Sorts the nodes by id, so that moved elements keep their comments. */
  function byId<Piece extends { id: string }>(
    node: YAMLSeq,
    pieces: readonly Piece[],
    before: readonly Piece[],
    defaultsOf: (piece: Piece) => object,
    path: Path,
  ) {
    // Otherwise `# The star` would stay at the top of the list when the star moves down.
    const [first] = node.items
    if (node.commentBefore && isMap(first)) {
      first.commentBefore = node.commentBefore // it was read as a comment for the whole list
      delete node.commentBefore
    }
    const items = new Map(node.items.flatMap((item) => (isMap(item) ? [[item.get('id'), item]] : [])))
    node.items = pieces.map((piece) => {
      const item = items.get(piece.id)
      const defaults = defaultsOf(piece)
      if (!item) return create(stripDefaults(piece, defaults))
      // Searched by id, because after a move the element at the same position in the saved list
      // may be a different one.
      const old = before.find(({ id }) => id === piece.id)
      return update(item, piece, old, defaults, [...path, piece.id])
    })
    return node
  }

  return { map }
}

/*
 * Checks that edits to a template reach its stored text with as little change as possible. The
 * helper `edit` reads a handwritten sample, changes a clone, rewrites the text and reads it back,
 * so each test that uses it also proves that the new text still holds the changed template. The
 * last test covers text that is written from scratch.
 */
import { expect, test } from 'vitest'
import type { StylePack } from '../../../../shared/style-packs/pack.ts'
import { loadStylePackYaml } from '../../../../shared/style-packs/pack-text.ts'
import { addElement, moveElement, newPackDocument, putOnWholeClip } from './pack-edits.ts'
import { rewriteStylePackYaml, writeStylePackYaml } from './pack-yaml.ts'
import { setAtPath } from './set-at-path.ts'

/**
 * Mixes quotes, comments and brackets on one or several lines, so that any reformatting shows up
 * in an exact comparison.
 */
const byHand = `# My feed
id: kill-feed
name: "Kill feed" # loud
schemaVersion: 2
format: 'tall'
elements:
  # The star
  - id: star
    type: star
    name: Star
    fill: '#FF0000'
    stroke: { widthUnits: 6 }
  # The title
  - {
      id: title, type: text, name: Title,
      text: { content: GG }, # short
    }
triggers:
  - on: { wholeClip: true }
    elementIds: [star, title]
`

function edit(change: (pack: StylePack) => void) {
  const pack = loadStylePackYaml(byHand)
  // If both were one object, a changed field that the text doesn't contain yet would look
  // unchanged and not be written.
  const draft = structuredClone(pack)
  change(draft)
  const source = rewriteStylePackYaml(byHand, pack, draft)
  expect(loadStylePackYaml(source)).toEqual(draft)
  return source
}

test('the text of an unchanged template stays exactly as it was written', () => {
  expect(edit(() => {})).toBe(byHand)
})

test('a new colour and position change nothing else, and comments move with their elements', () => {
  const source = edit((pack) => {
    setAtPath(pack.elements[0] ?? {}, 'fill', '#00FF00')
    // Position 1 counts after the removal of the star: `[title]` becomes `[title, star]`, and the
    // ids in the rule follow this order.
    moveElement(pack, 'star', 1)
  })
  expect(source.indexOf('# The title')).toBeLessThan(source.indexOf('# The star'))
  expect(source).toContain("fill: '#00FF00'")
  expect(source).toContain('stroke: { widthUnits: 6 }')
  expect(source).toContain('name: "Kill feed" # loud')
  expect(source).toContain('elementIds: [title, star]')
})

test('a new element only contains what differs from the defaults, and written defaults are kept', () => {
  const source = edit((pack) => {
    putOnWholeClip(pack, addElement(pack, 'text', 'Shout', 'Hello').id)
    // The text already has this field, so its number is replaced in place and not compared with
    // the default.
    setAtPath(pack.elements[0] ?? {}, 'stroke.widthUnits', 4)
    // There is no second rule in the text yet, so this one is written anew, without the fields
    // that equal the defaults.
    pack.triggers.push({ on: { moment: 'kill' }, elementIds: ['title'], leadSec: 0 })
  })
  expect(source).toContain('widthUnits: 4')
  expect(source).toMatch(/- id: text\n +name: Shout\n +type: text\n +text:\n +content: Hello\n/)
  expect(source).not.toContain('leadSec')
})

test('the text of a new template is short', () => {
  const pack = newPackDocument('Kill feed')
  putOnWholeClip(pack, addElement(pack, 'text', 'Title', 'GG').id)
  expect(writeStylePackYaml(pack)).toBe(`id: new
name: Kill feed
schemaVersion: 2
elements:
  - id: text
    name: Title
    type: text
    text:
      content: GG
triggers:
  - elementIds:
      - text
    on:
      wholeClip: true
`)
})

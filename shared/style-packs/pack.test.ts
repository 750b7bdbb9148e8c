/*
 * Checks which templates are accepted, which are refused and with what reasons, both as plain
 * values and as YAML text. Most cases start from the small valid records below and change one
 * thing, so that a refusal can only come from that change. `issuesOf` turns the outcome of a read
 * into a list of reasons, which is empty when the template is accepted.
 */
import { expect, test } from 'vitest'
import { StylePackError, validateStylePack } from './pack.ts'
import { loadStylePackYaml, MAX_STYLE_PACK_BYTES } from './pack-text.ts'

const bare = { id: 'a', name: 'A', schemaVersion: 2 }
const title = { id: 'title', name: 'Title', type: 'text', text: { content: 'GG' } }
const hit = { id: 'hit', name: 'Hit', sound: { kestovaSound: 'hit' } }
const onKill = { on: { moment: 'kill' }, elementIds: ['title'] }
const drawing = { ...bare, elements: [title], triggers: [onKill] }
/**
 * The default trigger here has no `on`, so each case must bring its own condition. `elementIds`
 * can be replaced as well.
 */
const withTrigger = (trigger: object) => ({ ...drawing, triggers: [{ elementIds: ['title'], ...trigger }] })
const withContent = (content: string) => ({ ...drawing, elements: [{ ...title, text: { content } }] })
const withCamera = (facecam: object) => ({ ...bare, format: 'square', facecam })

const issuesOf = (read: () => unknown): readonly string[] => {
  try {
    read()
    return []
  } catch (error) {
    // An error of another kind becomes an entry of its own, so a crash can pass neither for an
    // acceptance nor for the expected reason.
    return error instanceof StylePackError ? error.issues : [`not a refusal: ${error}`]
  }
}

test('what a template leaves out takes its usual value, and what the camera no longer knows is dropped', () => {
  const pack = validateStylePack({ ...bare, captions: { enabled: true }, facecam: { mirrored: true } })
  expect(pack).toMatchObject({
    maxOverlays: 6,
    maxSounds: 12,
    format: 'source',
    elements: [],
    sounds: [],
    triggers: [],
  })
  expect(pack.tokens.surface).toBe('#0B0B14E0')
  // `mirrored` is not a field of the camera, whose schema drops unknown keys; nearly all other
  // records refuse them.
  expect(pack.facecam).toEqual({})
  expect(validateStylePack(drawing).elements[0]).toMatchObject({
    anchor: 'center',
    enter: 'fade',
    maxWidthPercent: 0.8,
  })
})

test.each([
  [bare, 'elements: a template needs an element, a sound, captions, the camera, a clip box or a frame size'],
  [{ ...bare, elements: [title] }, 'triggers: a template with elements or sounds needs a rule that draws them'],
  [{ ...drawing, elements: [title, title] }, 'elements.1.id: two elements answer to the id "title"'],
  [{ ...drawing, sounds: [{ ...hit, id: 'title' }] }, 'sounds.0.id: two elements answer to the id "title"'],
  [withContent('{Label}'), 'elements.0.text.content: "{Label}" is not a text token'],
  [withContent('{game_name}'), 'elements.0.text.content: a brace that is not part of a token would be drawn as text'],
  [
    withTrigger({ on: { moment: 'kill' }, elementIds: ['gone'] }),
    'triggers.0.elementIds.0: no element in this template has the id "gone"',
  ],
  [
    withTrigger({ on: { moment: 'kill' }, durationSec: 30.5 }),
    'triggers.0.durationSec: a moment trigger holds for at most 30 seconds',
  ],
  [
    withTrigger({ on: { moment: 'kill', marker: 'x' } }),
    'triggers.0.on.marker: only a custom moment is named by a marker',
  ],
  [
    withTrigger({ on: { wholeClip: true }, durationSec: 3 }),
    'triggers.0.on.wholeClip: a whole-clip trigger already runs for the whole clip',
  ],
  [
    { ...bare, sounds: [hit], triggers: [{ on: { moment: 'kill' }, elementIds: ['hit'], durationSec: 2 }] },
    'triggers.0.durationSec: a rule that only plays sounds has no hold: a sound plays for its own length',
  ],
  [
    withCamera({ box: { xPercent: 0.5, yPercent: 0, widthPercent: 0.6, heightPercent: 0.5 } }),
    'facecam.box: the camera box reaches outside the frame',
  ],
])('%# is refused with its reason', (value, issue) => {
  // Comparing the whole list also proves that one mistake is not reported twice by overlapping
  // rules.
  expect(issuesOf(() => validateStylePack(value))).toEqual([issue])
})

// Values right at their limits: a hold of exactly 30 seconds, a camera box that ends at
// 1.0000000001 and is saved by the rounding slack, and a clip box from -2.9 with width 3, which
// leaves 0.1 on the frame.
test.each([
  withContent('{count} {label}'),
  withTrigger({ on: { moment: 'custom', marker: 'x' }, durationSec: 30 }),
  withTrigger({ on: { fromStartSec: 0 }, durationPct: 1 }),
  withCamera({ box: { xPercent: 0.5, yPercent: 0, widthPercent: 0.5000000001, heightPercent: 0.5 } }),
  { ...bare, clip: { box: { xPercent: -2.9, yPercent: 0, widthPercent: 3, heightPercent: 1 } } },
])('%# is allowed', (value) => {
  expect(issuesOf(() => validateStylePack(value))).toEqual([])
})

test.each([
  withTrigger({ on: { fromStartPct: 1 } }),
  withTrigger({ on: { firstSec: 0 } }),
  { ...drawing, tokens: null },
  { ...drawing, extra: 1 },
  { ...drawing, schemaVersion: 1 },
  { ...drawing, elements: [{ ...title, sizeUnits: 10 }] },
  { ...drawing, elements: [{ id: 'title', name: 'Badge', type: 'icon-badge', icon: 'tabler-no-such-icon' }] },
])('%# breaks a field’s own rule', (value) => {
  // Only the number of issues is compared, because some of these messages are worded by zod.
  expect(issuesOf(() => validateStylePack(value))).toHaveLength(1)
})

const yaml = 'id: a\nname: A\nschemaVersion: 2\nformat: tall\n'

/**
 * The head is plain ASCII, so its length in characters is also its length in bytes. It ends with a
 * line break, so the filling is one long comment and changes nothing in the template.
 */
const padded = (bytes: number) => yaml + '#'.padEnd(bytes - yaml.length, 'x')

test('a template is read from text of a limited size, without aliases and merges', () => {
  expect(loadStylePackYaml(padded(MAX_STYLE_PACK_BYTES)).format).toBe('tall')
  expect(issuesOf(() => loadStylePackYaml(padded(MAX_STYLE_PACK_BYTES + 1)))).toEqual([
    'template is larger than 65536 bytes',
  ])
  // The limit counts bytes, not characters: 30,000 of these take three bytes each in UTF-8, 90,000
  // in all, although the string is shorter than 65,536.
  expect(issuesOf(() => loadStylePackYaml(`${yaml}# ${'語'.repeat(30_000)}`))).toEqual([
    'template is larger than 65536 bytes',
  ])
  expect(issuesOf(() => loadStylePackYaml(`${yaml}tokens: &t {}\ncaptions: *t\n`))).toEqual([
    'template is not valid YAML',
  ])
  // With merging off, `<<` is an ordinary key, and the template refuses it as unknown.
  expect(issuesOf(() => loadStylePackYaml(`${yaml}<<: { format: square }\n`))).toHaveLength(1)
  for (const text of ['', '# nothing', '- a', 'word'])
    expect(issuesOf(() => loadStylePackYaml(text))).toEqual(['template must be a YAML mapping'])
  // Small in bytes but 1200 levels deep, far over the 64 that are let through to the real parse.
  for (const text of ['['.repeat(1200), '- '.repeat(1200), `${yaml}facecam: ${'{ a: '.repeat(1200)}`])
    expect(issuesOf(() => loadStylePackYaml(text))).toEqual(['template is not valid YAML'])
  // What follows the colon comes from the YAML library, so it only has to be there.
  expect(issuesOf(() => loadStylePackYaml('a: [')).join()).toMatch(/^template is not valid YAML: ./)
  expect(issuesOf(() => loadStylePackYaml(`${yaml}name: B\n`))).toEqual([
    'template is not valid YAML: Map keys must be unique at line 5, column 1',
  ])
})

const many = (count: number, make: (index: number) => unknown) => Array.from({ length: count }, (_, at) => make(at))

test('a text that would take seconds to read is refused, but no large template', () => {
  // All three texts stay under the byte limit, and each meets a later one: 5000 keys in one
  // record, or more than 40,000 pieces.
  const keys = many(5000, (index) => `k${index}:`).join('\n')
  for (const text of [keys, ']'.repeat(60_000), `a: ${'&a '.repeat(20_000)}`])
    expect(issuesOf(() => loadStylePackYaml(text))).toEqual(['template is not valid YAML'])

  const text = { content: 'GG', font: 'Inter', sizeUnits: 40, weight: 400, uppercase: true, color: '#123456' }
  const element = { name: 'E', type: 'text', anchor: 'top', xPercent: 0.1, rotationDeg: 3, opacity: 0.5, text }
  // As many elements, triggers and ids in each trigger as the schema lets through: 64, 32 and 24.
  // If those limits are raised, the limits on pieces and bytes have to be tried again with this
  // case.
  const largest = {
    ...bare,
    elements: many(64, (index) => ({ id: `e${index}`, ...element })),
    triggers: many(32, (start) => ({ on: { fromStartSec: start }, elementIds: many(24, (index) => `e${index}`) })),
  }
  expect(loadStylePackYaml(JSON.stringify(largest, undefined, 1)).triggers).toHaveLength(32)
})

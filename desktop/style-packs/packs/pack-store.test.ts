/*
 * Runs the store against a real temporary folder, new for each test, and checks the answers as
 * well as the text of the files on disk. Small helpers build template texts and entries of the
 * service, so that a test names just what matters to it. The last test needs no folder, as it
 * calls the input filter directly.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CommunityPacks } from '../../../shared/bridge/style-packs.ts'
import { cleanCommunitySyncInput } from './pack-handlers.ts'
import { createStylePackStore, type StylePackStore } from './pack-store.ts'

let folder: string
let store: StylePackStore

beforeEach(() => {
  // The store works in a subfolder, so that the cleanup can remove its parent and leave nothing
  // behind. The folder is made here because some tests put files in it before the store writes
  // any.
  folder = join(mkdtempSync(join(tmpdir(), 'kestova-packs-')), 'style-packs')
  mkdirSync(folder)
  store = createStylePackStore({ folder })
})
afterEach(() => {
  rmSync(join(folder, '..'), { recursive: true, force: true })
  vi.restoreAllMocks()
})

/**
 * The comments and the quotes are there on purpose: they show whether a rewrite leaves the rest of
 * the text alone.
 */
const source = (id: string, name: string) => `# by hand
id: ${id} # mine
name: "${name}"
schemaVersion: 2
format: tall
`
const own = async () => (await store.list()).filter(({ builtin, community }) => !builtin && !community)
/**
 * Gives the reason when a change fails, so a failed comparison shows why.
 */
const idOf = (change: Awaited<ReturnType<StylePackStore['save']>>) => (change.ok ? change.summary.id : change.reason)
const textOf = (id: string) => readFileSync(join(folder, `${id}.yaml`), 'utf8')

test('those of the program come first and stay as they are', async () => {
  expect(await store.list()).toMatchObject([
    { id: 'neon', builtin: true, elementCount: 6, triggerCount: 7 },
    { id: 'broadcast', builtin: true, elementCount: 5, triggerCount: 6 },
  ])
  const changes = [store.save(source('neon', 'Mine')), store.remove('neon'), store.rename('neon', 'Mine')]
  for (const change of changes) expect(await change).toEqual({ ok: false, reason: 'builtin' })
  // An import under a taken id is not refused but becomes a copy: `neon` turns into `neon-copy`.
  expect(idOf(await store.import(source('neon', 'Mine')))).toBe('neon-copy')
})

test('copies and new names change one word of the text', async () => {
  await store.save(source('kill-feed', 'Kill feed'))
  expect(idOf(await store.duplicate('kill-feed'))).toBe('kill-feed-copy')
  expect(idOf(await store.duplicate('kill-feed'))).toBe('kill-feed-copy-2')
  // The new name needs no quotes in YAML, so they go, while the comment beside the id stays.
  expect(textOf('kill-feed-copy')).toBe(source('kill-feed-copy', 'Kill feed').replace('"Kill feed"', 'Kill feed copy'))
  await store.rename('kill-feed', 'Feed: of kills')
  // A colon followed by a space would start a nested value, so this name is written in quotes.
  expect(textOf('kill-feed')).toBe(source('kill-feed', 'Kill feed').replace('"Kill feed"', '"Feed: of kills"'))
  // Within braces the comma in `B, C` would end the value; the rename has to quote it.
  await store.import('{ id: flow, name: A, schemaVersion: 2, format: tall }')
  expect(await store.rename('flow', 'B, C')).toMatchObject({ ok: true, summary: { name: 'B, C' } })
})

test.each([
  ['Community picks', ['my-community-picks']],
  ['!!!', ['pack', 'pack-2']],
  ['Con', ['con-2']],
])('a template named %s gets an id of its own', async (name, ids) => {
  // Both calls start at once. `!!!` has no usable letters and falls back to `pack`, and the second
  // call must see the first one's file to get `pack-2`. `con` is a device name on Windows, so it
  // counts as taken.
  const made = await Promise.all(ids.map(() => store.createFromTemplate('neon', name)))
  expect(made.map(idOf)).toEqual(ids)
})

test('a damaged file keeps neither the others nor its repair from working', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The open bracket makes the YAML unreadable.
  writeFileSync(join(folder, 'bad.yaml'), 'id: bad\nname: [')
  await store.save(source('good', 'Good'))
  expect((await own()).map(({ id }) => id)).toEqual(['good'])
  expect(await store.load('bad')).toMatchObject({ ok: false, reason: 'invalid' })
  expect(await store.load('../good')).toEqual({ ok: false, reason: 'not-found' })
  // Saving does not read the old file, so a damaged one can be replaced under its own id.
  expect(idOf(await store.save(source('bad', 'Good again')))).toBe('bad')
})

test('a file that was copied by hand is a template of its own', async () => {
  await store.save(source('good', 'Good'))
  // The text still says `good`, but the file name decides, so this is the template `copied`.
  writeFileSync(join(folder, 'copied.yaml'), source('good', 'Copied'))
  expect((await own()).map(({ id, name }) => [id, name])).toEqual([
    ['copied', 'Copied'],
    ['good', 'Good'],
  ])
  await store.rename('copied', 'Mine')
  expect([textOf('copied'), textOf('good')]).toEqual([
    source('copied', 'Copied').replace('"Copied"', 'Mine'),
    source('good', 'Good'),
  ])
})

const sync = (packs: Partial<CommunityPacks>) => store.syncCommunity({ saved: [], published: [], forks: [], ...packs })
/**
 * For 1 this gives `11111111-1111-4111-8111-111111111111`, which has the form that the sync
 * demands.
 */
const uuid = (digit: number) => `${digit}`.repeat(8) + '-1111-4111-8111-111111111111'
const definition = { name: 'Shared', schemaVersion: 2, format: 'square' }
const saved = (digit: number, more = {}) => ({
  packId: uuid(digit),
  versionNumber: 1,
  removed: false,
  definition,
  ...more,
})

test('what the player saved on the service is copied, and goes when it is no longer saved', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // This format is not a valid one, so the entry is counted as skipped.
  const broken = saved(2, { definition: { ...definition, format: 'round' } })
  expect(await sync({ saved: [saved(1), broken] })).toMatchObject({ saved: 1, forks: 0, skipped: 1 })
  const id = `community-${uuid(1)}`
  expect((await store.list()).at(-1)).toMatchObject({ id, community: { packId: uuid(1), versionNumber: 1 } })
  expect(await store.save(source(id, 'Mine'))).toEqual({ ok: false, reason: 'builtin' })
  // The copy is named after the template, `Shared`, and not after the long id of the service.
  expect(idOf(await store.duplicate(id))).toBe('shared-copy')
  await sync({})
  expect(await store.load(id)).toEqual({ ok: false, reason: 'not-found' })
})

test('a fork is taken in once, and again when it could not be written', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const forks = [{ packId: uuid(3), sourcePackId: 'my-fork', definition }]
  // A directory in the place of the temporary file makes the write fail.
  mkdirSync(join(folder, 'my-fork.yaml.tmp'))
  expect(await sync({ forks })).toMatchObject({ forks: 0 })
  rmSync(join(folder, 'my-fork.yaml.tmp'), { recursive: true })
  expect(await sync({ forks })).toMatchObject({ forks: 1 })
  await store.remove('my-fork')
  // The fork is known by now, so it is passed over without being counted, although its file is
  // gone.
  expect(await sync({ forks })).toMatchObject({ forks: 0, skipped: 0 })
})

test('a copy of a stranger’s template comes beside the player’s own of that name, and each stays itself', async () => {
  await store.save(source('kill-feed', 'Kill feed'))
  const fork = { packId: uuid(4), sourcePackId: 'kill-feed' }
  expect(await sync({ forks: [{ ...fork, definition }] })).toMatchObject({
    forks: 1,
    localIds: { [uuid(4)]: 'kill-feed-2' },
  })
  expect(textOf('kill-feed')).toBe(source('kill-feed', 'Kill feed'))

  // The player now publishes both, and throws the copy away.
  await store.remove('kill-feed-2')
  // A new store on the same folder has to find the tie to `kill-feed-2` on disk.
  store = createStylePackStore({ folder })
  const published = [fork, { packId: uuid(5), sourcePackId: 'kill-feed' }]
  const localIds = { [uuid(4)]: 'kill-feed-2', [uuid(5)]: 'kill-feed' }
  expect(await sync({ published })).toMatchObject({ localIds })
})

test('a new template does not take the place of a published one; a file of the player’s own does', async () => {
  // Ties the id `kill-feed` although no such file exists.
  await sync({ published: [{ packId: uuid(6), sourcePackId: 'kill-feed' }] })
  expect(idOf(await store.createFromTemplate('neon', 'Kill feed'))).toBe('kill-feed-2')
  // `kill-feed` is tied and `kill-feed-2` was just written, so the third name is the first free
  // one.
  expect(idOf(await store.createFromSource(source('new', 'Kill feed')))).toBe('kill-feed-3')
  expect(idOf(await store.import(source('kill-feed', 'Kill feed')))).toBe('kill-feed')
})

test('entries of the service that say too little are left out', () => {
  const input = {
    saved: [
      { packId: 'a', versionNumber: 2.5 },
      { packId: 'b', versionNumber: 2, author: 4 },
    ],
    published: [{ packId: 'c' }, { packId: 'd', sourcePackId: 'mine', definition }],
    forks: [{}],
  }
  // `b` loses its bad author but stays. Its `definition` is undefined, which `toEqual` treats like
  // a missing key.
  expect(cleanCommunitySyncInput(input)).toEqual({
    saved: [{ packId: 'b', versionNumber: 2, removed: false }],
    published: [{ packId: 'd', sourcePackId: 'mine' }],
    forks: [],
  })
  expect(cleanCommunitySyncInput({ saved: {} })).toBeUndefined()
})

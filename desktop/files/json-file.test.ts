/*
 * Runs the JSON record store on a real temporary folder, made anew for each test and removed after
 * it, with warnings gathered in an array instead of a log. The tests share `folder` and
 * `warnings`, so they must run one after another. They first follow changes through the queue to
 * the disk, then through the troubles: a change that throws, a write that fails, damaged text, an
 * unreadable path and an edit from outside.
 */
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createJsonFile } from './json-file.ts'

let folder: string
let warnings: string[]

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kestova-json-'))
  warnings = []
})
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const open = (name = 'games.json') =>
  createJsonFile<{ games: string[] }>({
    path: join(folder, name),
    parse: (stored) => ({ games: (stored as { games: string[] }).games.filter((game) => typeof game === 'string') }),
    empty: () => ({ games: [] }),
    warn: (message) => warnings.push(message),
    // Fixes the time, so that a damaged file gets a name known beforehand, ending in `.corrupt-7`.
    now: () => 7,
  })

test('updates queue up, and a new start reads what was written', async () => {
  const file = open()
  const add = (game: string) => file.update(({ games }) => ({ games: [...games, game] }))
  // Each `update` applies its change before it first waits, so `current` shows all three before
  // the disk does.
  const writing = Promise.all([add('one'), add('two'), add('three')])
  expect(file.current.games).toEqual(['one', 'two', 'three']) // a virus scanner may hold up the file for seconds
  expect(await writing).toEqual([true, true, true])
  expect(open().current.games).toEqual(['one', 'two', 'three'])
  expect(readdirSync(folder)).toEqual(['games.json'])
})

const refused = () => {
  throw new Error('refused')
}

test('what waits for its turn is written together, and a change that fails costs the others nothing', async () => {
  const written: string[][] = []
  const file = createJsonFile<string[]>({
    path: join(folder, 'clips.json'),
    parse: (stored) => stored as string[],
    // Called for each record on its way to the disk, so `written` counts the writes too.
    format: (clips) => (written.push(clips), clips),
    empty: () => [],
    warn: (message) => warnings.push(message),
  })
  const first = file.write(['a', 'b', 'c'])
  await Promise.resolve() // its turn has come
  const without = (name: string) => file.update((clips) => clips.filter((clip) => clip !== name))
  // The four later changes share one write: 'a' goes, the refused one answers false, 'c' goes, and
  // the last returns its record as it is. That leaves ['b'].
  expect(
    await Promise.all([first, without('a'), file.update(refused), without('c'), file.update((now) => now)]),
  ).toEqual([true, true, false, true, true])
  // Returning the same record causes no write, so `written` keeps its two entries.
  await file.update((now) => now)
  expect(written).toEqual([['a', 'b', 'c'], ['b']])
  expect(warnings).toHaveLength(1)
})

test('a record that cannot be written is as before, with the changes that came later', async () => {
  const troubles = [new Error('disk full')]
  const file = createJsonFile<string[]>({
    path: join(folder, 'clips.json'),
    parse: (stored) => stored as string[],
    format(clips) {
      // `splice(0)` empties the list, so only the first write fails.
      for (const trouble of troubles.splice(0)) throw trouble
      return clips
    },
    empty: () => [],
    warn: (message) => warnings.push(message),
  })
  const add = (name: string) => file.update((clips) => [...clips, name])
  const first = add('lost')
  await Promise.resolve() // its turn has come
  const second = add('kept')
  expect(file.current).toEqual(['lost', 'kept'])
  expect(await first).toBe(false)
  // 'kept' was first added to ['lost']; after the failure it is made again from the empty record.
  expect(file.current).toEqual(['kept'])
  expect([await second, file.current]).toEqual([true, ['kept']])
})

test('a damaged file is set aside, not overwritten', async () => {
  writeFileSync(join(folder, 'games.json'), '{"games": ["one", ')
  const file = open()
  expect(file.current.games).toEqual([])
  await file.write({ games: ['new'] })
  // Reading `current` has already moved the damaged text here, so the later write can't touch it.
  expect(readFileSync(join(folder, 'games.json.corrupt-7'), 'utf8')).toBe('{"games": ["one", ')
  expect(warnings).toHaveLength(1)
})

test('nothing is written while the file cannot be read', async () => {
  mkdirSync(join(folder, 'games.json')) // a folder in its place: there, but unreadable, also for root
  const file = open()
  expect(file.current.games).toEqual([])
  // The write loads the old record first; that throws on a folder, so nothing gets replaced.
  expect(await file.write({ games: ['new'] })).toBe(false)
  expect(file.current.games).toEqual([])
})

test('a change made by another program is seen', () => {
  const file = open()
  expect(file.current.games).toEqual([])
  // The file's stamp is no longer 'missing', so `current` reads again, strips the mark, and
  // `parse` drops the 3.
  writeFileSync(join(folder, 'games.json'), '\uFEFF{"games": ["theirs", 3]}') // as an editor on Windows writes it
  expect(file.current.games).toEqual(['theirs'])
})

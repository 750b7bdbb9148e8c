/*
 * Runs the table against real files in a temporary folder. Each test opens a table, changes rows
 * and then compares what is on the disk. Opening a second table on the same folder plays the part
 * of a restart, since it reads only the file.
 */
import { mkdirSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { newTempFolder } from '../../../desktop/files/test/temp-folder.ts'
import { createTable } from './table.ts'

const open = (folder: string) =>
  createTable<{ id: string; bio?: unknown }>({ folder, name: 'players', idOf: ({ id }) => id, samples: [] })

test("a table that can't be written is written later, and the service goes on running", async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const folder = newTempFolder('table')
  const path = join(folder, 'players.json')
  const players = open(folder)
  mkdirSync(path) // no file can be moved there
  players.put({ id: 'mirelle' })
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalled())
  rmdirSync(path)
  await vi.waitFor(() => expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual([{ id: 'mirelle' }]))
})

test("a row that can't be written keeps no other from the disk", () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const folder = newTempFolder('table')
  const players = open(folder)
  // Parsing this nesting works, but JSON.stringify runs out of stack on it. The row then adds no
  // bytes to the file, and the opening bracket takes the place of the comma before the next row.
  players.put({ id: 'nova', bio: JSON.parse('['.repeat(100_000) + ']'.repeat(100_000)) })
  players.put({ id: 'mirelle' })
  players.save()
  expect(open(folder).all()).toEqual([{ id: 'mirelle' }])
})

test('a large table is there again after a restart, with its last changes', () => {
  const folder = newTempFolder('table')
  const players = open(folder)
  // Each bio takes about 1.26 MB as JSON, more than one part of 1,000,000 bytes, so reading has to
  // split the file. The text imitates the border between two rows, but JSON escapes its line
  // break, so no split can happen inside it.
  const bio = ['],\n {"id": "é"}'.repeat(60_000), { of: [{}] }]
  for (const id of ['a', 'b', 'c', 'd', 'e']) players.put({ id, bio })
  players.save()
  players.change('b', { bio: 'New' })
  players.remove(({ id }) => id === 'a')
  players.save()
  const rows = [{ id: 'b', bio: 'New' }, ...['c', 'd', 'e'].map((id) => ({ id, bio }))]
  expect(open(folder).all()).toEqual(rows)

  writeFileSync(join(folder, 'players.json'), JSON.stringify(rows, null, 1)) // as earlier versions wrote it
  expect(open(folder).all()).toEqual(rows)
})

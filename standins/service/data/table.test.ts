import { mkdirSync, readFileSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { newTempFolder } from '../../../desktop/files/test/temp-folder.ts'
import { createTable } from './table.ts'

test("a table that can't be written is written later, and the service goes on running", async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const folder = newTempFolder('table')
  const path = join(folder, 'players.json')
  const players = createTable<{ id: string }>({ folder, name: 'players', idOf: ({ id }) => id, samples: [] })
  mkdirSync(path) // no file can be moved there
  players.put({ id: 'mirelle' })
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalled())
  rmdirSync(path)
  await vi.waitFor(() => expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual([{ id: 'mirelle' }]))
})

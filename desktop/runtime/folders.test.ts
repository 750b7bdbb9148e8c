/*
 * Checks on a real folder that opening one start's temporary folder removes what another left
 * beside it.
 */
import { readdirSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder } from '../files/test/temp-folder.ts'
import { openTempFolder, tempFolderIn } from './folders.ts'

test('what a killed start has left in its temporary folder goes with the next one', () => {
  const userData = newTempFolder('starts')
  // Both share a parent folder but get different random names, as two starts would.
  const [killed, next] = [tempFolderIn(userData), tempFolderIn(userData)]
  openTempFolder(killed)
  writeFileSync(join(killed, 'film.mp4'), 'half a film')
  openTempFolder(next)
  expect(readdirSync(dirname(next))).toEqual([basename(next)])
})

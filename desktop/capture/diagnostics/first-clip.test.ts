/*
 * Runs `findEmptiness` on freshly made clips: one with red in it must lack nothing, while an
 * all-black one made with `gameHz: 0` must be called both black and silent.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { ffmpegPath, makeClip } from '../../media/test/clips.ts'
import { findEmptiness } from './first-clip.ts'

const folder = newTempFolder('first-clip')

test.each([
  ['an ordinary clip', { colors: ['red', 'black'] }, []],
  ['a clip of nothing', { colors: ['black', 'black'], gameHz: 0 }, ['all black', 'silent']],
])('%s', async (name, recipe, lacks) => {
  expect(await findEmptiness(ffmpegPath, makeClip(join(folder, `${name}.mp4`), recipe))).toEqual(lacks)
})

/*
 * Checks under which name a file goes up, and that one of a type the library doesn't take gets
 * none.
 */
import { expect, test } from 'vitest'
import { uploadFileName, uploadMediaType } from './upload-files.ts'

test.each([
  ['IMG_1.HEIC', 'image/heic', 'IMG_1.HEIC'],
  ['clip', 'video/mp4', 'clip.mp4'],
  ['last.round.MOV', '', 'last.round.MOV'],
  ['notes.txt', 'text/plain', undefined],
])('%s (%s) is uploaded as %s', (name, type, expected) => {
  const mediaType = uploadMediaType({ name, type })
  expect(mediaType && uploadFileName(name, mediaType)).toBe(expected)
})

/*
 * Checks that titles become usable file names, and that author and UTC day step in when nothing of
 * a title is left.
 */
import { expect, test } from 'vitest'
import { clipFileName } from './clip-file-name.ts'

// The emoji takes two code units, so the cut at 80 halves it and the remaining half is dropped.
test.each([
  ['a/b: "c"', 'a b c.mp4'],
  ['CON', 'CON-clip.mp4'],
  ['\u202e\u0007...', 'Ann-2024-03-05.mp4'],
  [`${'x'.repeat(79)}😀 and more`, `${'x'.repeat(79)}.mp4`],
  [null, 'Ann-2024-03-05.mp4'],
])('a clip titled %j is saved as %j', (title, name) => {
  expect(clipFileName({ title, authorDisplayName: 'Ann', createdAt: '2024-03-05T23:30:00Z' })).toBe(name)
})

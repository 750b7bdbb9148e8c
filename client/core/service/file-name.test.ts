/*
 * Gives whole headers to `fileNameFromDisposition`: an extended name goes before a plain one, a
 * broken one gives way to it, and a name of which cleaning leaves nothing counts as none.
 */
import { expect, test } from 'vitest'
import { fileNameFromDisposition } from './file-name.ts'

test.each([
  [`attachment; filename="plain.mp4"; filename*=UTF-8''%C3%9Clo%20clip.mp4`, 'Ülo clip.mp4'],
  ['attachment; filename=clip.mp4; size=3', 'clip.mp4'],
  [`attachment; filename*=UTF-8''%E0%A4%A; filename="kept.mp4"`, 'kept.mp4'],
  ['attachment; filename="../../etc/pass\u202ewd"', '.. .. etc passwd'],
  ['attachment; filename="//\u0007"', undefined],
  [undefined, undefined],
])('the download %j is named %j', (header, expected) => {
  expect(fileNameFromDisposition(header)).toBe(expected)
})

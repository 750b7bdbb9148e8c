/*
 * Checks that `readForm` restores a multipart form however its bytes are split, and that it
 * refuses an overlong boundary. The requests are plain streams with a content type, and the forms
 * are stored in new temporary folders.
 */
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { expect, test } from 'vitest'
import { newTempFolder } from '../../../desktop/files/test/temp-folder.ts'
import { readForm } from './body.ts'

const requestOf = (pieces: readonly Buffer[], type: string | null) =>
  Object.assign(Readable.from(pieces), { headers: { 'content-type': type } }) as unknown as IncomingMessage

// With pieces of one byte, each mark between the fields is spread over several chunks, so the
// search must carry bytes over from one to the next.
test.each([1, 7, 1000])('a form that arrives in pieces of %i bytes is read whole', async (pieceBytes) => {
  // Line breaks and dashes resemble the start of a mark, and the byte 0xff would not survive being
  // read as UTF-8 text.
  const content = Buffer.from('\r\n--\r\n-- no end\0\xff\r\n', 'latin1')
  const sent = new FormData()
  sent.append('caption', 'Ünder\r\nthe bridge')
  sent.append('file', new File([content], 'the "best" é.png', { type: 'image/png' }))
  sent.append('empty', '')
  const message = new Response(sent)
  const body = Buffer.from(await message.arrayBuffer())
  const pieces = Array.from({ length: Math.ceil(body.length / pieceBytes) }, (_, index) =>
    body.subarray(index * pieceBytes, (index + 1) * pieceBytes),
  )
  const request = requestOf(pieces, message.headers.get('content-type'))

  const form = await readForm(request, join(newTempFolder('form'), 'form'))
  const file = form.get('file') as File
  expect([form.get('caption'), form.get('empty')]).toEqual(['Ünder\r\nthe bridge', ''])
  expect([file.name, file.type, Buffer.from(await file.bytes())]).toEqual(['the "best" é.png', 'image/png', content])
})

test('a form with an endless boundary is refused, as looking for it could take minutes', async () => {
  // No pieces are needed, because 4000 letters exceed the limit of 70 before the body is read.
  const request = requestOf([], `multipart/form-data; boundary=${'a'.repeat(4000)}`)
  await expect(readForm(request, join(newTempFolder('form'), 'form'))).rejects.toMatchObject({ status: 415 })
})

import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { expect, test } from 'vitest'
import { newTempFolder } from '../../../desktop/files/test/temp-folder.ts'
import { readForm } from './body.ts'

test.each([1, 7, 1000])('a form that arrives in pieces of %i bytes is read whole', async (pieceBytes) => {
  const content = Buffer.from('\r\n--\r\n-- no end\0\xff\r\n', 'latin1')
  const sent = new FormData()
  sent.append('caption', 'Ünder\r\nthe bridge')
  sent.append('file', new File([content], 'the "best" é.png', { type: 'image/png' }))
  sent.append('empty', '')
  const message = new Response(sent)
  const headers = { 'content-type': message.headers.get('content-type') }
  const body = Buffer.from(await message.arrayBuffer())
  const pieces = Array.from({ length: Math.ceil(body.length / pieceBytes) }, (_, index) =>
    body.subarray(index * pieceBytes, (index + 1) * pieceBytes),
  )
  const request = Object.assign(Readable.from(pieces), { headers }) as unknown as IncomingMessage

  const form = await readForm(request, join(newTempFolder('form'), 'form'))
  const file = form.get('file') as File
  expect([form.get('caption'), form.get('empty')]).toEqual(['Ünder\r\nthe bridge', ''])
  expect([file.name, file.type, Buffer.from(await file.bytes())]).toEqual(['the "best" é.png', 'image/png', content])
})

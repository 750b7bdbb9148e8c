import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readPicture } from '../../../shared/pictures/read-picture.ts'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'
import { createFairTurns } from './fair-turns.ts'

const service = runTestService()
const folder = mkdtempSync(join(tmpdir(), 'kestova-shown-'))
afterAll(() => rmSync(folder, { recursive: true }))
let mirelle: Session
beforeAll(async () => (mirelle = await service.as('mirelle')))

const PLACE = '+52.5200+013.4050/'

function make(name: string, size: string, ...options: string[]) {
  const path = join(folder, name)
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-f', 'lavfi', '-i', `testsrc=s=${size}:r=10:d=0.3`, ...options, path])
  return readFileSync(path)
}

async function send(route: string, content: Buffer, type: string, fields: Record<string, string> = {}) {
  const [method = '', path = ''] = route.split(' ')
  const body = new FormData()
  for (const [name, value] of Object.entries(fields)) body.append(name, value)
  body.append('file', new File([new Uint8Array(content)], 'a', { type }))
  const headers = { authorization: `Bearer ${mirelle.access_token}` }
  const answer = await fetch(service.url + path, { method, headers, body })
  return { status: answer.status, body: (await answer.json()) as Record<string, string> }
}
const fetched = async (address = '') => Buffer.from(await (await fetch(address)).arrayBuffer())

test.each([
  ['photo.jpg', 'image/jpeg', ['-frames:v', '1']],
  ['photo.png', 'image/png', ['-frames:v', '1']],
  ['photo.webp', 'image/webp', ['-frames:v', '1']],
  ['moving.gif', 'image/gif', []],
])('%s becomes as large as it is shown', async (name, type, options) => {
  const { body } = await send(
    'PATCH /api/users/player-mirelle/profile-picture',
    make(name, '3000x1500', ...options),
    type,
  )
  const shown = readPicture(await fetched(body['profilePictureLink']))
  expect(shown).toMatchObject({ width: 1448, height: 724, isMoving: name === 'moving.gif' })
})

test('what nobody could see is refused', async () => {
  const picture = make('huge.png', '12000x9000', '-frames:v', '1', '-pix_fmt', 'monob')
  expect(await send('POST /api/posts', picture, 'image/png')).toMatchObject({ status: 413 })
  const film = make('huge.mp4', '8192x4400', '-frames:v', '1', '-preset', 'ultrafast')
  expect(await send('POST /api/posts/clip', film, 'video/mp4')).toMatchObject({ status: 413 })
})

test.each([
  ['film.mp4', 'video/mp4'],
  ['film.webm', 'video/webm'],
])('%s names no place, neither posted nor shared from the cloud', async (name, type) => {
  const film = make(name, '64x48', '-metadata', `location=${PLACE}`, '-metadata', `comment=${PLACE}`)
  expect(film.includes(PLACE)).toBe(true)
  const { body } = await send('POST /api/posts/clip', film, type, { caption: 'From the road' })
  const post = await service.ask<{ media: { url: string }[] }>(`GET /api/posts/${body['postId']}`, mirelle)
  expect(JSON.stringify(post)).toContain('http')
  const address = /"(http[^"]+\.(?:mp4|webm)\?[^"]+)"/.exec(JSON.stringify(post))?.[1]
  const posted = await fetched(address)
  expect([posted.length > 1000, posted.includes(PLACE)]).toEqual([true, false])

  const announced = await service.ask<{ uploadId: string; uploadUrl: string }>(
    'POST /api/cloud-clips/presign',
    mirelle,
    {
      filename: name,
      contentType: type,
      sizeBytes: film.length,
    },
  )
  await fetch(announced.uploadUrl, { method: 'PUT', headers: { 'content-type': type }, body: new Uint8Array(film) })
  const { uploadId } = announced
  const clip = await service.ask<{ cloudClipId: string; clipUrl: string }>('POST /api/cloud-clips/commit', mirelle, {
    uploadId,
  })
  expect(film.equals(await fetched(clip.clipUrl))).toBe(true)
  const { shareToken } = await service.ask<{ shareToken: string }>(
    `POST /api/cloud-clips/${clip.cloudClipId}/share-link`,
    mirelle,
    {},
  )
  const shared = await service.ask<{ clipUrl: string }>(`GET /api/cloud-clips/shared/${shareToken}`)
  expect((await fetched(shared.clipUrl)).includes(PLACE)).toBe(false)
})

test('whoever asks for much waits for themselves alone', async () => {
  const turns = createFairTurns(2)
  const done: string[] = []
  const ask = (player: string, count: number) =>
    Array.from({ length: count }, (_, index) =>
      turns.take(player, async () => {
        await new Promise((resolve) => setTimeout(resolve, 5))
        done.push(`${player} ${index}`)
      }),
    )
  await Promise.all([...ask('a', 20), ...ask('b', 1), ...ask('c', 1)])
  expect(done).toHaveLength(22)
  expect(Math.max(done.indexOf('b 0'), done.indexOf('c 0'))).toBeLessThan(5)
})

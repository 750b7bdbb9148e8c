import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startService, type RunningService } from '../service.ts'
import { callAs, signInAs } from '../sign-in-as.ts'

let service: RunningService
const dataFolder = mkdtempSync(join(tmpdir(), 'kestova-clips-'))

beforeAll(async () => (service = await startService({ port: 0, dataFolder, films: false })))
afterAll(async () => {
  await service.close()
  rmSync(dataFolder, { recursive: true })
})

test('staff find and tag clips; who only reads figures may not tag', async () => {
  const [admin, reader] = await Promise.all(
    ['kestrel', 'nilscounts'].map((name) => signInAs(service.url, `email|player-${name}`)),
  )
  const find = async (query: string) =>
    (await (await callAs(service.url, `GET /api/management/clips?size=3&${query}`, reader)).json()) as {
      content: { postId: string; likeCount: number; clipTags: string[] }[]
    }
  const { content } = await find('sort=likeCount,desc')
  const likes = content.map(({ likeCount }) => likeCount)
  expect(likes).toEqual(likes.toSorted((a, b) => b - a))

  const postIds = content.map(({ postId }) => postId)
  const tag = (session: typeof admin, mode: string) =>
    callAs(service.url, 'PATCH /api/management/clips/tags', session, { postIds, tags: ['FUNNY'], mode })
  expect((await tag(reader, 'ADD')).status).toBe(403)
  await tag(admin, 'ADD')
  expect(await (await tag(admin, 'ADD')).json()).toBe(0)
  const tagged = await find('sort=likeCount,desc&tag=FUNNY')
  expect(tagged.content.map(({ postId }) => postId)).toEqual(postIds)
  expect(await (await tag(admin, 'REMOVE')).json()).toBe(3)
})

/*
 * Runs the staff clip routes against one shared test service. The steps build on each other: the
 * three most liked clips are found, tagged, found again by their tag and untagged, so their order
 * matters.
 */
import { expect, test } from 'vitest'
import { runTestService } from '../test-service.ts'

const service = runTestService()

test('staff can find and tag clips, but not those who may only read statistics', async () => {
  const [admin, reader] = await Promise.all(['kestrel', 'nilscounts'].map((name) => service.as(name)))
  const find = async (query: string) =>
    (await (await service.call(`GET /api/management/clips?size=3&${query}`, reader)).json()) as {
      content: { postId: string; likeCount: number; clipTags: string[] }[]
    }
  const { content } = await find('sort=likeCount,desc')
  const likes = content.map(({ likeCount }) => likeCount)
  expect(likes).toEqual(likes.toSorted((a, b) => b - a))

  const postIds = content.map(({ postId }) => postId)
  const tag = (session: typeof admin, mode: string) =>
    service.call('PATCH /api/management/clips/tags', session, { postIds, tags: ['FUNNY'], mode })
  expect((await tag(reader, 'ADD')).status).toBe(403)
  await tag(admin, 'ADD')
  // The first call has already tagged all three, so the same request finds nothing left to change.
  expect(await (await tag(admin, 'ADD')).json()).toBe(0)
  const tagged = await find('sort=likeCount,desc&tag=FUNNY')
  expect(tagged.content.map(({ postId }) => postId)).toEqual(postIds)
  // One for each clip on the page, whose size is 3.
  expect(await (await tag(admin, 'REMOVE')).json()).toBe(3)
})

/*
 * Checks that findPost asks for an id under the plain posts path and for other text under the slug
 * path, with not-found when the service has no such post.
 */
import { expect, test } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { usePostsApi } from './posts-api.ts'

const ID = '0C9F2A54-7d0e-4f5b-9a59-1f6f0f0b6a11'

test.each([
  [ID, `GET /api/posts/${ID}`],
  ['orrun-at-one-hit', 'GET /api/posts/slug/orrun-at-one-hit'],
])('finds a post by %s', async (idOrSlug, call) => {
  const service = fakeService({})
  expect(await usePostsApi().findPost(idOrSlug)).toEqual({ status: 'not-found' })
  expect(service.calls.map(({ name }) => name)).toEqual([call])
})

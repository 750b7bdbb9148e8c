/*
 * Sends a file to the tests' own server, which refuses it, and checks both the reported progress
 * and the final answer.
 */
import { expect, test } from 'vitest'
import { setConfig } from '../../core/config.ts'
import { usePostsApi } from './posts-api.ts'

test('a post from the device tells how far it has come, and why it failed', async () => {
  const { origin } = window.location // the tests' own server takes no posts
  setConfig({ serviceUrl: origin, issuer: origin, clientId: 'client', audience: 'api', siteUrl: origin })
  const shares: number[] = []
  const film = new File([new Uint8Array(1_000_000)], 'film.mp4', { type: 'video/mp4' })
  const answer = await usePostsApi().createPostFromDevice(film, ' ', (share) => shares.push(share))
  // The last share is 1 although the post failed: it tells how much was sent, not whether it was
  // accepted.
  expect([answer, shares.at(-1)]).toEqual([{ status: 'error' }, 1])
})

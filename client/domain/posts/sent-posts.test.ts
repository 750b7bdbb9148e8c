/*
 * Walks one post through a lost answer, an unreadable list and a list that shows it, counting how
 * often the sender really runs.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { createOnePost } from './sent-posts.ts'

const POSTS = 'GET /api/posts/by-user/ada?page=0&size=10'
const old = { postId: 'old', caption: 'Ace' }
/**
 * The trailing space still matches, because captions are compared trimmed.
 */
const sent = { postId: 'sent', caption: 'Ace ' }

test('a post whose answer was lost is found, and not sent again before the service can tell', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  setActivePinia(createPinia())
  const service = fakeService({ [POSTS]: { content: [old] } })
  let tries = 0
  const onePost = createOnePost('ada')
  const post = (caption: string) =>
    onePost.send(
      { caption },
      async () => {
        tries += 1
        service.answers[POSTS] = 503
        return 'lost'
      },
      (answer) => answer !== 'lost',
    )
  expect(await post('Ace')).toEqual({ answer: 'lost' })
  // With the list failing, neither a post nor an answer comes back and the sender is not run.
  expect([await post('Ace, again'), tries]).toEqual([{}, 1])
  service.answers[POSTS] = { content: [sent, old] }
  expect([await post('Ace, again'), tries]).toEqual([{ post: sent }, 1])
})

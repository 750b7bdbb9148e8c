/*
 * Tests how the router picks a route for a path, how it reads ids from it, and in which order it
 * answers calls that arrive together. The first two need only `find`, so their handlers never run;
 * the last passes matches to `answer` with a minimal exchange.
 */
import { expect, test } from 'vitest'
import { createRouter, HANDLED, route, type Router } from './router.ts'

type Exchange = Parameters<Router['answer']>[2]

const names = [
  'GET /:path*',
  'GET /api/:rest*',
  'GET /api/posts/:postId',
  'GET /api/posts/:postId/reactions',
  'GET /api/posts',
  'GET /api/posts/slug/:slug',
  'GET /api/posts/newest',
]
const routes = names.map((name) => route(name, { access: 'anyone' }, () => undefined))
const workPath = () => expect.unreachable()
/**
 * Routes for `anyone` are admitted before the gate is asked, so a token check here would be a
 * mistake and fails the test.
 */
const gate = {
  checkToken: () => expect.unreachable(),
  isGone: () => false,
  playerOf: () => undefined,
  refuseSilenced: () => {},
}

test('an id in a link may be written in capitals', () => {
  const id = '0c9f2a54-7d0e-4f5b-9a59-1f6f0f0b6a11'
  const router = createRouter({ routes, gate, now: Date.now, workPath })
  const named = (name: string) => router.find('GET', `/api/posts/${name}`)?.params
  expect([named(id.toUpperCase()), named('Clip-A')]).toEqual([{ postId: id }, { postId: 'Clip-A' }])
})

// Fixed parts count as 0 and parameters as 1, compared from the left. For
// `/api/posts/slug/reactions`, the key 0001 of `slug/:slug` therefore comes before the 0010 of
// `:postId/reactions`.
test.each([
  ['/api/posts/newest', 'GET /api/posts/newest'],
  ['/api/posts/7', 'GET /api/posts/:postId'],
  ['/api/posts/slug/reactions', 'GET /api/posts/slug/:slug'],
  ['/api/posts/7/reactions', 'GET /api/posts/:postId/reactions'],
  ['/api/nothing/here', 'GET /api/:rest*'],
  ['/feed', 'GET /:path*'],
])('%s is answered by %s, whichever was declared first', (path, name) => {
  for (const order of [routes, routes.toReversed()]) {
    expect(createRouter({ routes: order, gate, now: Date.now, workPath }).find('GET', path)?.found.name).toBe(name)
  }
})

test('a player who sends many calls at once leaves room for those of others', async () => {
  const answered: string[] = []
  const answering = route('GET /:name', { access: 'anyone' }, ({ params }) => {
    answered.push(params.name)
    return HANDLED
  })
  const router = createRouter({ routes: [answering], gate, now: Date.now, workPath })
  const ask = (name: string, remoteAddress: string) => {
    // Without an account the address identifies the caller. A closed response isn't kept among the
    // open answers, so it needs no events or byte counts.
    const exchange = { request: { socket: { remoteAddress } }, response: { closed: true } } as unknown as Exchange
    return router.answer(router.find('GET', `/${name}`)!, new URL('http://a'), exchange)
  }
  await Promise.all([ask('a1', 'a'), ask('a2', 'a'), ask('a3', 'a'), ask('b', 'b')])
  // Calls from one address wait for each other, so b overtakes a2 and a3 although it was sent
  // last.
  expect(answered).toEqual(['a1', 'b', 'a2', 'a3'])
})

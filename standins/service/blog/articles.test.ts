/*
 * Checks the blog through requests to a running test service: who may write, approve and read, how
 * covers and likes behave, and what an excerpt contains. All tests share one service and three
 * sessions, so what one test changes is still there for the next. The sample articles are
 * addressed by fixed ids, and the tests depend on their state.
 */
import { beforeAll, expect, test } from 'vitest'
import { PIXEL } from '../media/pixel.ts'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'
import { excerptOf } from './article-text.ts'

/**
 * The tests rely on different rights: kestrel approves and archives, ada writes but may not
 * approve, and mirelle is refused both writing and reading what waits.
 */
let kestrel: Session
let ada: Session
let mirelle: Session

const service = runTestService()
const { statusOf } = service

beforeAll(async () => {
  kestrel = await service.as('kestrel')
  ada = await service.as('adalarke')
  mirelle = await service.as('mirelle')
})

async function ask<Answer>(route: string, player?: Session, body?: unknown): Promise<Answer & { status: number }> {
  const response = await service.call(route, player, body)
  const text = await response.text()
  // An empty body adds no fields instead of failing in JSON.parse. The HTTP status comes last, so
  // it replaces any field named status in the answer.
  return { ...(text && JSON.parse(text)), status: response.status }
}

async function uploadCover({ access_token: token }: Session) {
  const body = new FormData()
  body.append('file', new File([PIXEL], 'cover.gif', { type: 'image/gif' }))
  const address = `${service.url}/api/blog/posts/cover-image`
  // No content type is set, because fetch must add the one for form data along with its boundary.
  const response = await fetch(address, { method: 'POST', headers: { authorization: `Bearer ${token}` }, body })
  return (await response.json()) as string
}

test('an article is public from its approval until it is archived', async () => {
  const coverImageFileName = await uploadCover(ada)
  const draft = { title: 'Bookmarks', markdownBody: 'One **two**', coverImageFileName }
  const { id, slug } = await ask<{ id: string; slug: string }>('POST /api/blog/posts', ada, draft)
  // The list of bookmarks has this address.
  expect(slug).not.toBe('bookmarks')
  // A function, since the same address is read before approval, after it and after archiving. It
  // passes no session, so it sees what a visitor sees.
  const read = () => ask<{ renderedHtml: string }>(`GET /api/blog/posts/slug/${slug}`)
  expect((await read()).status).toBe(404)

  // The writer may not approve even their own article; the same request succeeds for kestrel.
  expect(await statusOf(`PATCH /api/blog/posts/${id}/status`, ada, { status: 'APPROVED' })).toBe(403)
  expect(await statusOf(`PATCH /api/blog/posts/${id}/status`, kestrel, { status: 'APPROVED' })).toBe(200)
  expect((await read()).renderedHtml).toBe('<p>One <strong>two</strong></p>\n')
  const mailbox = await service.call('GET /mailbox')
  expect(await mailbox.text()).toContain(`href="/resources/${slug}"`)
  // Once approved, an article can no longer be denied, which the service reports as a conflict.
  expect(await statusOf(`PATCH /api/blog/posts/${id}/status`, kestrel, { status: 'DENIED' })).toBe(409)

  // One article that can be archived and one that can't, to show that the second is skipped
  // without failing the whole request.
  const archive = { postIds: [id, 'article-7'], archived: true }
  expect(await ask('PATCH /api/blog/posts/archive', kestrel, archive)).toMatchObject({
    updatedIds: [id],
    skippedIds: ['article-7'],
  })
  expect((await read()).status).toBe(404)
})

// Players are given as functions because this table is built before beforeAll has signed anybody
// in; plain variables would still be undefined here.
test.each([
  ['a player writes', 'POST /api/blog/posts', () => mirelle, 403],
  ['a player reads what waits', 'GET /api/blog/posts?status=PENDING', () => mirelle, 403],
  ['a writer reads what waits', 'GET /api/blog/posts?status=PENDING', () => ada, 403],
  ['a writer opens a published text of somebody else', 'GET /api/blog/posts/article-2/edit', () => ada, 200],
  ['a visitor likes what waits', 'POST /api/blog/posts/article-7/like', () => undefined, 404],
])('%s: %s', async (_what, route, player, status) => {
  // Only POST requests get a body, as fetch refuses one on a GET.
  expect(await statusOf(route, player(), route.startsWith('POST') ? {} : undefined)).toBe(status)
})

test('a cover must be a picture from the blog, and no other file', async () => {
  // The name points outside the folder of covers and has to be refused when the draft is created.
  const draft = { title: 'Covers', markdownBody: 'Text', coverImageFileName: '../storage-secret' }
  expect(await statusOf('POST /api/blog/posts', ada, draft)).toBe(400)
})

test('a like needs no account, and counts once for each address', async () => {
  // The count is read first, so the test doesn't depend on how many likes the sample has.
  const before = await ask<{ likeCount: number }>('GET /api/blog/posts/article-3/like/status')
  const liked = { liked: true, likeCount: before.likeCount + 1 }
  expect(await ask('POST /api/blog/posts/article-3/like')).toMatchObject(liked)
  // The second like from the same address takes back the first, and the count returns to where it
  // was.
  expect(await ask('POST /api/blog/posts/article-3/like')).toMatchObject({ liked: false, likeCount: before.likeCount })
})

// In the second case, 29 repeats of six letters make 174; "word" and the ellipsis bring that to
// 179, within the limit of 180.
test.each([
  ['its first words', '![A ship](x.png "Ship")\n\n# Title\n\nIt’s *one* [ship](y)\nand more', 'It’s one ship and more'],
  ['whole words', 'word, '.repeat(60), `${'word, '.repeat(29)}word…`],
  ['nothing of a list', '- only\n- a list', ''],
])('an excerpt is %s', (_what, text, excerpt) => {
  expect(excerptOf(text)).toBe(excerpt)
})

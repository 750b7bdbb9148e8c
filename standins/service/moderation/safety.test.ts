/*
 * Runs moderation end to end over HTTP against one test service: who can see a rated post, how
 * clip failures reach staff, and which accounts of children get deleted. The tests share the
 * service and the sessions, so both are renewed before each test. The helpers publish posts, read
 * the staff queue and collect who can see a post.
 */
import { beforeEach, expect, test } from 'vitest'
import { PIXEL } from '../media/pixel.ts'
import { samplePostId } from '../posts/sample-ids.ts'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

interface Scanned {
  post: { postId: string; title: string }
  status: string
  rating: string
  labels: string
}

/**
 * Filled anew before each test, so it can't be read while the file loads, only inside tests and
 * helpers.
 */
let players: Record<'kestrel' | 'mirelle' | 'okto9' | 'littlewren', Session>

const service = runTestService()
const { statusOf } = service

// The reset comes before signing in, so the sessions belong to the fresh state. The sign-ins
// themselves run side by side.
beforeEach(async () => {
  await service.call('POST /__test/reset')
  const names = ['kestrel', 'mirelle', 'okto9', 'littlewren'] as const
  const sessions = names.map(async (name) => [name, await service.as(name)])
  players = Object.fromEntries(await Promise.all(sessions))
})

/**
 * Reads the body whatever the status, so a refusal shows up only in what the caller expects of the
 * answer. Tests that care about the code use statusOf.
 */
const ask = async <Answer>(route: string, session?: Session, body?: unknown) =>
  (await (await service.call(route, session, body)).json()) as Answer

async function publish(session: Session, title: string) {
  const form = new FormData()
  form.append('title', title)
  form.append('file', new File([PIXEL], 'a.gif', { type: 'image/gif' }))
  // No content type here: fetch sets it for a form, with the boundary that the server needs to
  // split the parts.
  const headers = { Authorization: `Bearer ${session.access_token}` }
  const answer = await fetch(`${service.url}/api/posts`, { method: 'POST', headers, body: form })
  return (await answer.json()) as { postId: string; slug: string }
}

const queue = async (rating: string) =>
  (await ask<{ items: Scanned[] }>(`GET /api/management/content-safety?rating=${rating}`, players.kestrel)).items

/** Which players can see the post, by its link and in its author's list. */
async function readersOf({ postId, slug }: { postId: string; slug: string }) {
  const readers = []
  // A fifth reader without a session stands for visitors who aren't signed in.
  for (const [name, session] of [...Object.entries(players), ['nobody', undefined] as const]) {
    const statuses = [await statusOf(`GET /api/posts/${postId}`, session)]
    statuses.push(await statusOf(`GET /api/posts/slug/${slug}`, session))
    const list = await ask<{ content: { postId: string }[] }>('GET /api/posts/by-user/player-mirelle', session)
    const browsed = await ask<typeof list>('GET /api/community/browse/posts?sort=RECENT', session)
    const isListed = [list, browsed].map(({ content }) => content.some((post) => post.postId === postId))
    // Two lists and two direct links have to agree. Four times true or four times false leaves one
    // value in the set; a post that is hidden from the lists but opens by its link leaves two, and
    // the test fails for that reader.
    expect(new Set([...isListed, ...statuses.map((status) => status === 200)]).size, `for ${name}`).toBe(1)
    if (isListed[0]) readers.push(name)
  }
  return readers
}

// Follows two posts through the ratings. The first starts out visible to everybody and loses
// readers through an edit; the second starts out held and gains readers with each approval until
// it is removed.
test('the rating of a new post decides who sees it, and staff can correct that', async () => {
  const everybody = [...Object.keys(players), 'nobody']
  const boat = await publish(players.mirelle, 'A boat')
  expect(await readersOf(boat)).toEqual(everybody)
  await ask(`PATCH /api/posts/${boat.postId}`, players.mirelle, { caption: 'Its captain, in all his gore' })
  expect(await readersOf(boat), 'new words are looked at, too').toEqual(['kestrel', 'mirelle', 'okto9'])
  const post = await publish(players.mirelle, 'My nudes (a boat without paint)')
  expect(await readersOf(post)).toEqual(['kestrel', 'mirelle'])
  const [held] = await queue('INAPPROPRIATE')
  expect(held).toMatchObject({ post: { postId: post.postId }, status: 'HELD', labels: 'nudity' })

  // Every decision carries the rating that the moderator last saw, so each step below has to name
  // the one set by the step before.
  const decide = (seenRating: string, decision: object, by = players.kestrel) =>
    statusOf(`PATCH /api/management/content-safety/${post.postId}`, by, { ...decision, seenRating })
  expect(await decide('INAPPROPRIATE', { action: 'APPROVE', rating: 'FRIENDLY' }, players.mirelle)).toBe(403)
  await decide('INAPPROPRIATE', { action: 'APPROVE', rating: 'MATURE' })
  // The post is MATURE by now, so INAPPROPRIATE is out of date. The readers checked next show that
  // the refused FRIENDLY had no effect.
  expect(await decide('INAPPROPRIATE', { action: 'APPROVE', rating: 'FRIENDLY' }), 'decided meanwhile').toBe(409)
  expect(await readersOf(post)).toEqual(['kestrel', 'mirelle', 'okto9'])
  await decide('MATURE', { action: 'APPROVE', rating: 'FRIENDLY' })
  expect(await readersOf(post)).toEqual(everybody)
  await decide('FRIENDLY', { action: 'REMOVE' })
  expect(await readersOf(post), 'not even its author').toEqual([])
  expect((await queue('FRIENDLY')).some(({ post: { postId } }) => postId === post.postId)).toBe(false)

  const log = await ask<{ content: unknown[] }>('GET /api/moderation/actions', players.kestrel)
  // The log is newest first: the removal, then the two approvals.
  expect(log.content.slice(0, 3)).toMatchObject([
    { actionType: 'REMOVE_POST', targetContentId: post.postId, moderator: { displayName: 'Kestrel' } },
    { actionType: 'APPROVE_CONTENT' },
    { actionType: 'APPROVE_CONTENT' },
  ])
})

test('staff see reports of failed clips, and can copy them as text', async () => {
  const base = '/api/management/diagnostics/clip-failures'
  const failure = { id: 'f1', reason: 'no-file', occurredAt: '2026-12-31T20:00:00.000Z', game: 'Saltmere', arch: 'x64' }
  // The three backticks in the message are deliberate. The export has to fence the log with four,
  // or the message would end the block early.
  const logTail = [{ at: '2026-12-31T19:59:59.000Z', level: 'warn', message: 'a ``` in the log' }]
  const report = {
    note: 'Gone.',
    reports: [
      { ...failure, logTail },
      { ...failure, id: 'f2', reason: 'disk-floor' },
    ],
  }
  expect(await statusOf('POST /api/diagnostics/clip-failures', players.mirelle, report)).toBe(201)

  // Filters by the reason of the second failure, although the report's primary reason is that of
  // the first. Both arrived together and form one report with two events, which has to be found by
  // either.
  const filed = `GET ${base}?status=NEW&reason=disk-floor`
  const { items } = await ask<{ items: { reportId: string }[] }>(filed, players.kestrel)
  expect(items[0]).toMatchObject({ reportingUsername: 'mirelle', eventCount: 2, primaryReason: 'no-file' })
  const path = `${base}/${items[0]?.reportId}`
  // The log comes back as JSON text, and as null for the failure sent without one.
  expect(await ask(`GET ${path}`, players.kestrel)).toMatchObject({
    events: [{ eventId: 'f1', logTail: JSON.stringify(logTail) }, { logTail: null }],
  })
  const text = await (await service.call(`GET ${path}/export`, players.kestrel)).text()
  expect(text).toContain('- arch: x64\n')
  expect(text).toContain('````text\n[2026-12-31T19:59:59.000Z] warn a ``` in the log\n````')
  // The export is made for passing on, so the reporter's name, which staff see in the list, must
  // not be in it.
  expect(text).not.toContain('mirelle')

  expect(await statusOf(`PATCH ${path}/status?status=GONE`, players.kestrel)).toBe(400)
  expect(await ask(`PATCH ${path}/status?status=RESOLVED`, players.kestrel)).toEqual({ status: 'RESOLVED' })
})

// Deletion needs two things at once: the account must be eligible and its id must be in the list
// that staff send. Each of the first two results below lacks one of them.
test('only those accounts of children are deleted that staff have checked', async () => {
  const path = '/api/management/users/under-13'
  const purge = (...reviewedUserIds: string[]) => ask(`DELETE ${path}`, players.kestrel, { reviewedUserIds })
  const [wren, mirelle] = ['player-littlewren', 'player-mirelle']
  const report = { targetType: 'POST', targetId: samplePostId(1), reportReason: 'SPAM' }
  const { reportId } = await ask<{ reportId: string }>('POST /api/content-reports', players.littlewren, report)
  const removal = { status: 'RESOLVED', removeContent: true }
  // Takes the post down on the word of the account that is deleted later, which sets up the last
  // check.
  await service.call(`PATCH /api/content-reports/${reportId}`, players.kestrel, removal)
  const found = { dryRun: true, matched: 1, accounts: [{ userId: wren, age: 11, status: 'PENDING' }] }
  expect(await ask(`GET ${path}`, players.kestrel)).toMatchObject(found)

  // Naming an account that isn't eligible deletes nothing, and the eligible one is skipped because
  // nobody named it.
  expect(await purge(mirelle)).toMatchObject({
    accounts: [
      { userId: mirelle, status: 'NOT_ELIGIBLE' },
      { userId: wren, status: 'SKIPPED' },
    ],
    deleted: 0,
    skipped: 1,
    notEligible: 1,
  })
  expect(await purge(wren)).toMatchObject({ dryRun: false, deleted: 1, failed: 0, skipped: 0, notEligible: 0 })
  expect(await statusOf('GET /api/users/by-displayname/little_wren/profile', players.kestrel)).toBe(404)
  expect(await statusOf('GET /api/users/by-displayname/mirelle/profile', players.kestrel)).toBe(200)
  expect(await ask(`GET ${path}`, players.kestrel)).toMatchObject({ matched: 0 })
  // Asked without a session. The removal has to outlast the account whose report led to it.
  expect(await statusOf(`GET /api/posts/${samplePostId(1)}`), 'what they reported stays down').toBe(404)
})

/*
 * Sends requests to a running test service and checks sanctions, reports, purges and restores
 * through the eyes of several players. `ask` makes the requests and returns status and body, and
 * `kestrel` acts as the admin. A reset is requested before each test, so the tests build on sample
 * records and on what they create themselves.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Page } from '../../../client/core/service/page.ts'
import { samplePostId } from '../posts/sample-ids.ts'
import { signInAs, type Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'
import type { ContentReport } from './content-reports.ts'
import type { ModerationAction } from './moderation-log.ts'

const DAY_MS = 86_400_000

/**
 * Added to the real time to form the service's clock. It isn't set back between tests, so those
 * after the first run two days ahead.
 */
let passedMs = 0

const service = runTestService({ now: () => Date.now() + passedMs })
const { as } = service

beforeEach(async () => {
  await service.call('POST /__test/reset')
})

async function ask<Data>(route: string, session?: Session, body?: unknown) {
  const response = await service.call(route, session, body)
  const text = await response.text()
  // Only bodies that start with `{` are parsed. Anything else stays text, such as an empty body or
  // a plain number, which is why counts are compared with `'0'` below.
  return { status: response.status, data: (text && text.startsWith('{') ? JSON.parse(text) : text) as Data }
}

const BRANDT = '/api/moderation/users/player-brandt'
const BRANDTS_DISCORD = '/api/users/player-brandt/integrations/discord/profile-data'
const comment = async (session: Session) =>
  (await ask(`POST /api/posts/${samplePostId(1)}/comments`, session, { body: 'gg' })).status

test("a suspended player can't write until the suspension ends, a banned one until the ban is lifted", async () => {
  const [kestrel, brandt] = [await as('kestrel'), await as('brandt')]
  // `by` is a parameter, so that the same request can be tried by somebody who isn't an admin, and
  // with a new session after the clock was moved.
  const sanction = (action: string, durationDays: number | null = null, by = kestrel) =>
    ask(`POST ${BRANDT}/sanction`, by, { action, durationDays, reason: 'Shouting' })
  const report = { targetType: 'POST', targetId: samplePostId(1), reportReason: 'SPAM' }

  // The body is a valid ban, so only the access check can refuse it.
  expect((await sanction('BAN', null, await as('adalarke'))).status, 'writers are no moderators').toBe(403)
  // The length defaults to null here, which the schema doesn't accept for a suspension.
  expect((await sanction('SUSPEND')).status, 'for how long?').toBe(400)
  await sanction('WARN')
  expect(await comment(brandt)).toBe(201)

  await sanction('SUSPEND', 2)
  const until = expect.stringMatching(/^\d{4}-\d\d-\d\dT/)
  // The guest route is included, so that a suspended player can't go on reporting there while
  // signed in.
  for (const route of ['POST /api/content-reports', 'POST /api/guest/reports']) {
    expect(await ask(route, brandt, report)).toMatchObject({ status: 403, data: { code: 'SUSPENDED', until } })
  }
  expect(await comment(brandt)).toBe(403)
  // A suspension stops writing, but likes still go through.
  expect((await ask(`PATCH /api/posts/${samplePostId(1)}/like`, brandt)).status).toBe(200)
  // Real time runs on as well, so the clock is now at the end of the suspension or just past it.
  passedMs += 2 * DAY_MS
  // By the service's clock the earlier sessions are two days old, so both players sign in again
  // for the rest of the test.
  const later = await as('brandt')
  expect(await comment(later)).toBe(201)

  const admin = await as('kestrel')
  await sanction('BAN', null, admin)
  // A short suspension after a ban mustn't weaken it: the code below is still `BANNED`. One
  // `REINSTATE` then has to clear both.
  await sanction('SUSPEND', 1, admin)
  expect(await ask('POST /api/content-reports', later, report)).toMatchObject({ data: { code: 'BANNED' } })
  expect(await comment(later)).toBe(403)
  await sanction('REINSTATE', null, admin)
  expect(await comment(later)).toBe(201)
  // The log is newest first, so five entries reach back exactly to the warning.
  const { data } = await ask<Page<ModerationAction>>('GET /api/moderation/actions?size=5', admin)
  const types = data.content.map(({ actionType }) => actionType)
  expect(types).toEqual(['REINSTATE_USER', 'SUSPEND_USER', 'BAN_USER', 'SUSPEND_USER', 'WARN_USER'])
})

test("a banned player can't show anything new to others, but can still delete or hide their content", async () => {
  const brandt = await as('brandt')
  const list = { title: 'Mine', isPrivate: false }
  // Made before the ban, so that there is something to edit and delete afterwards.
  const { data: playlist } = await ask<{ playlistId: string }>('POST /api/playlists', brandt, list)
  await ask(`POST ${BRANDT}/sanction`, await as('kestrel'), { action: 'BAN' })
  // Empty bodies and ids such as `any` are enough, because the ban has to be noticed before either
  // is checked. Otherwise these requests would get another status than 403.
  const ways: readonly [route: string, body?: object][] = [
    ['POST /api/playlists', { ...list, description: '@mirelle, I found you' }],
    [`PATCH /api/playlists/${playlist.playlistId}`, { description: '@mirelle, I found you' }],
    ['POST /api/activities', {}],
    ['POST /api/activities/any/join', {}],
    ['POST /api/style-packs', {}],
    ['POST /api/descriptions/images'],
    ['PATCH /api/users/player-brandt', { bio: '@mirelle, I found you' }],
    ['PATCH /api/users/player-brandt/profile-picture'],
    ['POST /api/links/player-brandt/user-links', {}],
    ['POST /api/cloud-clips/any/share', {}],
    [`PATCH ${BRANDTS_DISCORD}`, { serverInvites: { 'server-3': 'https://discord.gg/not-mine' } }],
  ]
  for (const [route, body] of ways) {
    expect(await ask(route, brandt, body), `${route}`).toMatchObject({ status: 403, data: { code: 'BANNED' } })
  }
  // This route and the next one were refused above. What counts is the body: a new bio shows
  // something to others, while these changes only hide.
  expect((await ask('PATCH /api/users/player-brandt', brandt, { privateAccount: true })).status).toBe(200)
  expect((await ask(`PATCH ${BRANDTS_DISCORD}`, brandt, { showProfile: false })).status).toBe(200)
  expect((await ask(`DELETE /api/playlists/${playlist.playlistId}`, brandt)).status).toBe(204)
})

test('if a banned player renames a shared clip, its link stops working', async () => {
  const mirelle = await as('mirelle')
  const { data } = await ask<{ shareToken: string }>('POST /api/cloud-clips/clip-1/share-link', mirelle, {})
  const rename = (title: string) => ask('PATCH /api/cloud-clips/clip-1/title', mirelle, { title })
  // Before the ban, renaming keeps the same share token, so the 404 at the end isn't caused by
  // renaming alone.
  expect(await rename('Saltmere')).toMatchObject({ data })
  await ask('POST /api/moderation/users/player-mirelle/sanction', await as('kestrel'), { action: 'BAN' })
  await rename('@brandt, I found you')
  expect((await ask(`GET /api/cloud-clips/shared/${data.shareToken}`)).status).toBe(404)
})

test('staff get reports by guests and new accounts, which hide nothing, but reports by three players hide a post', async () => {
  const names = ['brandt', 'mirelle', 'tamsin', 'sefa', 'kestrel'] as const
  const [brandt, mirelle, tamsin, sefa, kestrel] = await Promise.all(names.map(as))
  const report = { targetType: 'POST', targetId: samplePostId(2), reportReason: 'SPAM' }
  const post = `GET /api/posts/${samplePostId(2)}`
  // Three newcomers are as many as it takes to hide a post, so the 200 further down proves that
  // their reports don't count.
  for (const displayName of ['Marrow', 'Thistle', 'Quillon']) {
    const newcomer = await signInAs(service.url, 'new')
    await ask('POST /api/users', newcomer, { displayName, birthDate: '2001-02-03' })
    expect((await ask('POST /api/content-reports', newcomer, report)).status).toBe(201)
  }
  await ask('POST /api/guest/reports', undefined, report)
  // Now there are six reports, three by newcomers, one by a guest and two by established players.
  // Only the last two count, which is one too few.
  for (const player of [mirelle, tamsin]) await ask('POST /api/content-reports', player, report)
  const { data } = await ask<Page<object>>('GET /api/content-reports?size=50', kestrel)
  // The two players reported last, so the third newest report is the guest's.
  expect(data.content[2]).toMatchObject({ targetId: samplePostId(2), reporterHashPrefix: expect.any(String) })
  expect((await ask(post)).status).toBe(200)
  // The third report that counts, which tips the post over the limit.
  await ask('POST /api/content-reports', sefa, report)
  // Others no longer find the post, while its owner `brandt` still gets it, marked as held.
  expect([await ask(post), await ask(post, brandt)]).toMatchObject([{ status: 404 }, { data: { status: 'HELD' } }])
})

test('a player’s removed posts and comments can be restored, but not what a report took down', async () => {
  const [kestrel, mirelle, brandt] = [await as('kestrel'), await as('mirelle'), await as('brandt')]
  const countFor = async (session?: Session) =>
    (await ask<string>('GET /api/posts/by-user/player-brandt/count', session)).data
  const commentCount = async () =>
    (await ask<{ totalComments: number }>(`GET /api/posts/${samplePostId(1)}/comments`, mirelle)).data.totalComments

  // This post is taken down by a report before the purge, so the counts in `before` already leave
  // it out.
  const { data } = await ask<{ reportId: string }>('POST /api/content-reports', mirelle, {
    targetType: 'POST',
    targetId: samplePostId(2),
    reportReason: 'SPAM',
  })
  await ask(`PATCH /api/content-reports/${data.reportId}`, kestrel, { status: 'RESOLVED', removeContent: true })
  // Makes sure that the purge finds at least one comment by `brandt` under this post.
  await comment(brandt)
  const before = [await countFor(mirelle), await commentCount()]

  const purge = await ask<Record<string, number>>(`POST ${BRANDT}/purge-content`, kestrel)
  expect(purge.data).toMatchObject({ ratings: 1, activities: 1, playlists: 0 })
  // The author and staff are asked too, because purged content is hidden from everybody.
  expect([await countFor(mirelle), await countFor(brandt), await countFor(kestrel)]).toEqual(['0', '0', '0'])
  expect(await commentCount()).toBeLessThan(Number(before[1]))

  const { posts, comments } = purge.data
  // The answer has to match exactly: posts and comments come back in the numbers purged, and
  // ratings and activities aren't part of it.
  expect(await ask(`POST ${BRANDT}/restore-content`, kestrel)).toEqual({ status: 200, data: { posts, comments } })
  expect([await countFor(mirelle), await commentCount()]).toEqual(before)
  // The report's `removed` flag is stored apart from the records of the purge, so restoring
  // doesn't touch it.
  expect((await ask(`GET /api/posts/${samplePostId(2)}`, mirelle)).status).toBe(404)
  expect((await ask(`POST ${BRANDT}/restore-content`, kestrel)).status).toBe(409)
})

test('every report opens with its content, and each decision is recorded', async () => {
  const kestrel = await as('kestrel')
  const { data } = await ask<Page<ContentReport>>('GET /api/content-reports?size=50', kestrel)
  const contexts = data.content.map(async ({ reportId, targetType }) => {
    const detail = await ask<object>(`GET /api/content-reports/${reportId}`, kestrel)
    // Posts and comments have a field of their own in the details, and all other kinds share the
    // summary.
    const known = { POST: 'reportedPost', COMMENT: 'reportedComment' }[targetType as string]
    return Object.keys(detail.data).includes(known ?? 'reportedContentSummary')
  })
  // The set shrinks equal answers to one, so a single report without its content fails this, and
  // so does an empty list.
  expect(new Set(await Promise.all(contexts))).toEqual(new Set([true]))

  const playlist = data.content.find(({ targetType }) => targetType === 'PLAYLIST')
  // Both decisions claim to have seen this same state, so the one handled second is out of date
  // and must be refused.
  const seen = { status: playlist?.status, contentDeleted: false }
  const decide = (decision: object) =>
    ask(`PATCH /api/content-reports/${playlist?.reportId}`, kestrel, { ...decision, seen })
  // `map` starts both requests without waiting for the first answer, which makes them compete.
  const decisions = [{ status: 'RESOLVED', removeContent: true, note: 'No.' }, { status: 'DISMISSED' }].map(decide)
  expect(
    (await Promise.all(decisions)).map(({ status }) => status),
    'at the same moment',
  ).toEqual([200, 409])
  const log = await ask<Page<ModerationAction>>('GET /api/moderation/actions?size=1', kestrel)
  expect(log.data.content).toMatchObject([{ actionType: 'REMOVE_PLAYLIST', note: 'No.' }])
  expect((await ask(`GET /api/playlists/${playlist?.targetId}`, await as('mirelle'))).status, 'not private').toBe(404)

  await ask('DELETE /api/management/users/player-brandt', kestrel)
  const { data: after } = await ask<Page<ModerationAction>>('GET /api/moderation/actions?size=1', kestrel)
  // The entry outlives the player: their id stays in the log, but there is no card to show for it
  // any more.
  expect(after.content).toMatchObject([{ targetUser: null, targetUserId: 'player-brandt' }])
})

const COMMENTS = `posts/${samplePostId(1)}/comments`
const ACTIVITY = {
  title: 'Any',
  externalGameId: 'game-1',
  privacy: 'PUBLIC',
  desiredMemberCount: 4,
  hostParticipating: true,
  showHostStream: false,
  queueEnabled: false,
  joinInstructionType: 'OTHER',
  joinInstructionValue: 'Any',
}
// The columns are the kind of content, the path to create and read it, what to append for reading,
// the list where its author finds it, and the body to create it with.
test.each([
  ['PLAYLIST', 'playlists', '', 'playlists/my', { title: 'Any' }],
  ['ACTIVITY', 'activities', '', 'activities/hosted', ACTIVITY],
  ['RATING', 'ratings', '', 'ratings/user/player-sefa', { externalGameId: 'game-1', rating: 1 }],
  ['COMMENT', COMMENTS, '/replies', COMMENTS, { body: 'Any' }],
])('when staff take down a %s, it is gone for its author, too', async (targetType, path, end, list, body) => {
  const [kestrel, brandt, sefa] = [await as('kestrel'), await as('brandt'), await as('sefa')]
  const { data: made } = await ask<Record<string, string>>(`POST /api/${path}`, sefa, body)
  // Each kind names its id differently in the answer, so the first of these fields that has a
  // value is taken.
  const targetId = ['playlistId', 'id', 'ratingId', 'commentId'].map((name) => made[name]).find(Boolean) ?? ''
  // Looks in two places as the author: whether the list contains the id, and which status a direct
  // request gets.
  const seen = async () => {
    const { data } = await ask(`GET /api/${list}`, sefa)
    return [JSON.stringify(data).includes(targetId), (await ask(`GET /api/${path}/${targetId}${end}`, sefa)).status]
  }
  expect(await seen()).toEqual([true, 200])
  const report = { targetType, targetId, reportReason: 'SPAM' }
  const { data } = await ask<{ reportId: string }>('POST /api/content-reports', brandt, report)
  // One report is enough here, because content is gone as soon as staff remove it, whatever the
  // number of reports.
  await ask(`PATCH /api/content-reports/${data.reportId}`, kestrel, { status: 'RESOLVED', removeContent: true })
  expect(await seen()).toEqual([false, 404])
})

test('developers get a mail about new reports', async () => {
  const report = { targetType: 'POST', targetId: samplePostId(1), reportReason: 'CHEATING' }
  await ask('POST /api/content-reports', await as('brandt'), report)
  // The mail has the reason in lower case, unlike the report. The mailbox is searched as plain
  // text.
  expect((await ask<string>('GET /mailbox?to=nilscounts@kestova.example')).data).toContain('New report: cheating')
})

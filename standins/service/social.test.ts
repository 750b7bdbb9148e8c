/*
 * Tests the social side of the service through its HTTP interface: feed, posts, comments, reports,
 * blocks, playlists and pictures. One service runs for the whole file on a temporary data folder,
 * and it is reset before each test, after which five players sign in anew. Tests call it through
 * `ask`, which fails on a refusal, or `statusOf`, which returns the status for tests that expect
 * one. Time passes for the service when a test moves its clock forward.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import type { CloudClip } from './clips/records.ts'
import { PIXEL } from './media/pixel.ts'
import { samplePostId } from './posts/sample-ids.ts'
import { startService, type RunningService } from './service.ts'
import { GIF_KEY } from './settings.ts'
import { callAs, signInAs, type Session } from './sign-in-as.ts'

let dataFolder: string
let service: RunningService
let players: Record<'mirelle' | 'brandt' | 'tamsin' | 'sefa' | 'kestrel', Session>

/**
 * Isn't set back between tests, so the service's clock never runs backwards while the same data
 * folder is in use.
 */
let passedMs = 0

const now = () => Date.now() + passedMs

/**
 * Used again by the test that restarts the service. The data folder stays the same, but port 0
 * lets the system choose any free port, so tests must read `service.url` at the time of each call.
 */
async function start() {
  const newAccountsHaveProfile = true
  service = await startService({ port: 0, dataFolder, controls: true, films: false, newAccountsHaveProfile, now })
}

beforeAll(async () => {
  dataFolder = mkdtempSync(join(tmpdir(), 'kestova-service-'))
  await start()
})
beforeEach(async () => {
  // Comes before the sign-ins, so that the sessions belong to the state that the test will use.
  await ask('POST /__test/reset')
  const names = ['mirelle', 'brandt', 'tamsin', 'sefa', 'kestrel'] as const
  // The sign-ins run at the same time. `Object.fromEntries` loses the names of the keys, hence the
  // cast.
  players = Object.fromEntries(await Promise.all(names.map(async (name) => [name, await as(name)]))) as typeof players
})
// The service is closed first, so that it no longer uses the folder when that is deleted.
afterAll(async () => {
  await service.close()
  rmSync(dataFolder, { recursive: true })
})

interface Item {
  itemType: string
  itemId: string
  repostedBy?: { displayName: string }
}
interface FeedPage {
  items: Item[]
  nextCursor: string | null
  railState: string | null
  restarted: boolean
}
interface CommentPage {
  content: { commentId: string; body?: string; replyCount: number; likeCount: number }[]
  totalComments: number
}

/**
 * Doesn't throw on a refusal, unlike `ask`, so it suits expected errors. A call whose success
 * matters only as preparation belongs in `ask`.
 */
const statusOf = async (route: string, player?: Session, body?: unknown) =>
  (await callAs(service.url, route, player, body)).status

/**
 * The text is read before the status is checked, so that the error can quote the service's
 * explanation. An empty answer gives `undefined`, because `JSON.parse` would throw on it.
 */
async function ask<Answer>(route: string, player?: Session, body?: unknown): Promise<Answer> {
  const response = await callAs(service.url, route, player, body)
  const text = await response.text()
  if (!response.ok) throw new Error(`${route} answered ${response.status}: ${text}`)
  return (text ? JSON.parse(text) : undefined) as Answer
}

/**
 * The part after the bar is also the player's ID in addresses: `as('brandt')` signs in the player
 * whom other tests block as `player-brandt`.
 */
const as = (name: string) => signInAs(service.url, `email|player-${name}`)

/**
 * Without a player, this reads the guests' feed.
 */
const feedOf = (player?: Session, query = '') =>
  ask<FeedPage>(`GET /api/${player ? 'feed' : 'guest/feed'}?${query}`, player)
const idsOf = ({ items }: FeedPage) => items.map(({ itemId }) => itemId)

describe('the feed', () => {
  test('has every kind of item on its first page', async () => {
    const { items } = await feedOf(players.mirelle)
    expect(items).toHaveLength(24)
    expect(new Set(items.map(({ itemType }) => itemType)).size).toBe(8)
  })

  test('has no gaps or repeated items while others post and delete, and starts again at the end', async () => {
    const first = await feedOf(players.mirelle, 'limit=50')
    // Deleted between the first page and the second. A cursor that only counted items would now
    // skip one.
    await ask(`DELETE /api/posts/${samplePostId(1)}`, players.kestrel)
    // Keeps the sample posts, whose IDs share their first 18 characters with `samplePostId(0)`,
    // and leaves out other items, which may have no part in the count.
    const seen = idsOf(first).filter((id) => id.startsWith(samplePostId(0).slice(0, 18)))
    let page = first
    // The page that reports `restarted` begins the next round. Its items would be repeats, so they
    // aren't added to `seen`.
    while (!page.restarted) {
      page = await feedOf(players.mirelle, `limit=50&cursor=${encodeURIComponent(page.nextCursor ?? '')}`)
      if (!page.restarted) seen.push(...idsOf(page).filter((id) => id.startsWith(samplePostId(0).slice(0, 18))))
    }
    expect(seen.length).toBeGreaterThan(500)
    // A set drops repeated IDs, so equal sizes mean that no post came twice.
    expect(new Set(seen).size).toBe(seen.length)
    // Post 1 has been deleted, so the new round begins with post 2.
    expect(idsOf(page)[0]).toBe(samplePostId(2))
    expect(await statusOf('GET /api/feed?cursor=elsewhere', players.mirelle)).toBe(400)
  })

  test('asks new players for their topics, and follows them', async () => {
    const newcomer = await signInAs(service.url, 'new')
    expect(await feedOf(newcomer)).toMatchObject({ items: [], railState: 'NEEDS_CONFIGURATION' })
    const save = (categories: string[]) => statusOf('PATCH /api/users/me/feed-preferences', newcomer, { categories })
    // An empty choice is refused, while the same topic given twice is accepted. The calls are
    // awaited in order, so the valid choice is the one that stays.
    expect([await save([]), await save(['PRICE_ALERTS', 'PRICE_ALERTS'])]).toEqual([400, 200])
    const kinds = new Set((await feedOf(newcomer, 'limit=50')).items.map(({ itemType }) => itemType))
    // The single topic brings price deals, but activities and streams appear with it.
    expect([...kinds].toSorted()).toEqual(['ACTIVITY', 'PRICE_DEAL', 'STREAM'])
  })

  test('shows a stranger’s post to the followers of a player who reposts it', async () => {
    await ask(`PATCH /api/posts/${samplePostId(12)}/repost`, players.brandt)
    const { items } = await feedOf(players.mirelle, 'tab=FOLLOWING')
    // The repost puts the post at the very top, with the name of the player who brought it there.
    expect(items[0]).toMatchObject({ itemId: samplePostId(12), repostedBy: { displayName: 'Brandt' } })
  })

  test('can be made incomplete by a test', async () => {
    await ask('PUT /__test/feed', undefined, { railState: 'DEGRADED', empty: true })
    expect(await feedOf(players.mirelle)).toMatchObject({ items: [], railState: 'DEGRADED', nextCursor: null })
  })
})

test('a new post stays in processing if a test wants that', async () => {
  const setStatus = (status: string) => ask('PUT /__test/posts', undefined, { status })
  await setStatus('PROCESSING')
  const post = await ask<{ postId: string }>('POST /api/posts/clip/library/clip-1', players.mirelle, {})
  expect(post).toMatchObject({ status: 'PROCESSING' })
  // Set after the post was made, and still changes what the next read of that same post says.
  await setStatus('FAILED')
  expect(await ask(`GET /api/posts/${post.postId}`, players.mirelle)).toMatchObject({ status: 'FAILED' })
})

test('a post of a clip is processed for some seconds', async () => {
  const { postId } = await ask<{ postId: string }>('POST /api/posts/clip/library/clip-2', players.mirelle, {})
  const status = async () => (await ask<{ status: string }>(`GET /api/posts/${postId}`, players.mirelle)).status
  expect(await status()).toBe('PROCESSING')
  // Moves the service's clock by ten seconds, so the test needn't wait for the processing.
  passedMs += 10_000
  expect(await status()).toBe('READY')
})

test('each viewer counts once a day, and the author never', async () => {
  const post = `/api/posts/${samplePostId(7)}`
  const views = async () => (await ask<{ viewCount: number }>(`GET ${post}`)).viewCount
  const before = await views()
  const { sefa, brandt, mirelle } = players
  // Sefa's two views count once and Brandt's counts once, while Mirelle is the author and adds
  // nothing, which makes 2. The reads by `views` don't count either.
  for (const player of [sefa, sefa, brandt, mirelle]) await ask(`POST ${post}/views`, player)
  expect(await views()).toBe(before + 2)
})

describe('comments', () => {
  // Post 7 belongs to Mirelle. The tests below rely on that for her notification and for her right
  // to delete the comments of others.
  const path = `/api/posts/${samplePostId(7)}/comments`
  const list = (player?: Session) => ask<CommentPage>(`GET ${path}`, player)
  const write = (player: Session, body: object) => ask<{ commentId: string }>(`POST ${path}`, player, body)

  test('and their replies and likes are visible to other players, even after a restart', async () => {
    const before = await list(players.mirelle)
    const { commentId } = await write(players.brandt, { body: 'Hello @Tamsin' })
    await write(players.mirelle, { body: 'Hello back', parentCommentId: commentId })
    await ask(`PATCH ${path}/${commentId}/like`, players.tamsin)
    // What follows can only pass if the comment, reply and like are in the data folder, and if the
    // sessions outlive the restart.
    await service.close()
    await start()
    const after = await list(players.sefa)
    // Replies count in the total, so one comment and one reply add 2, while `content` shows the
    // reply only in `replyCount`.
    expect(after.totalComments).toBe(before.totalComments + 2)
    expect(after.content[0]).toMatchObject({ commentId, replyCount: 1, likeCount: 1 })
    // Looks only at the first notification. Brandt's comment was answered and then liked, and the
    // like, being later, is the one expected.
    const told = async (player: Session) =>
      (await ask<{ items: { type: string }[] }>('GET /api/notifications', player)).items[0]?.type
    expect([await told(players.mirelle), await told(players.brandt), await told(players.tamsin)]).toEqual([
      'POST_COMMENTED',
      'COMMENT_LIKED',
      'MENTIONED_IN_COMMENT',
    ])
  })

  test('can be deleted by their author and by the owner of the content, with their replies', async () => {
    const { totalComments } = await list()
    const { commentId } = await write(players.brandt, { body: 'Mine' })
    await write(players.tamsin, { body: 'Yours', parentCommentId: commentId })
    // Tamsin wrote the reply, but neither this comment nor the post, so she is refused. Mirelle
    // may delete it as the owner of the post.
    expect(await statusOf(`DELETE ${path}/${commentId}`, players.tamsin)).toBe(403)
    expect(await statusOf(`DELETE ${path}/${commentId}`, players.mirelle)).toBe(204)
    // Back at the number from the start, so the reply went together with its comment.
    expect((await list()).totalComments).toBe(totalComments)
  })

  // The table is read before the service has started and has an address, so `SERVICE` holds its
  // place. The fourth case begins like an address of the GIF provider's files, but its `..` parts
  // lead to `/identity/connect/endsession`. The last one names a comment under post 1, while the
  // request goes to post 7.
  test.each([
    ['nothing', {}, 400],
    ['too much', { body: 'x'.repeat(2001) }, 400],
    ['a picture from elsewhere', { gifUrl: 'https://tracker.example/a.gif' }, 400],
    ['another page as a picture', { gifUrl: 'SERVICE/gifs/files/../../identity/connect/endsession' }, 400],
    ['an answer to another post’s comment', { body: 'Hi', parentCommentId: `comment-${samplePostId(1)}-1` }, 404],
  ])('refuse %s', async (_, body, status) => {
    // Working on the JSON text reaches the address wherever it stands in the body. Only the first
    // `SERVICE` is replaced, which is enough for these cases.
    const sent = JSON.parse(JSON.stringify(body).replace('SERVICE', service.url)) as object
    expect(await statusOf(`POST ${path}`, players.brandt, sent)).toBe(status)
  })
})

/**
 * Looks at the first page only, which is enough because post 2 stands near the top of the feed
 * after a reset.
 */
const isShown = async (player: Session) => idsOf(await feedOf(player)).includes(samplePostId(2))

describe('reports', () => {
  const body = { targetType: 'POST', targetId: samplePostId(2), reportReason: 'SPAM', reportDescription: null }
  const report = (player: Session) => ask<{ reportId: string }>('POST /api/content-reports', player, body)

  test('hide a post from the reporting player, until they withdraw the report', async () => {
    const { reportId } = await report(players.mirelle)
    // A second report of the same post by the same player is a conflict, as long as the first one
    // stands.
    expect(await statusOf('POST /api/content-reports', players.mirelle, body)).toBe(409)
    expect([await isShown(players.mirelle), await isShown(players.tamsin)]).toEqual([false, true])
    // Another player's report is answered as if it didn't exist, and stays in force until Mirelle
    // withdraws it herself.
    expect(await statusOf(`DELETE /api/content-reports/${reportId}`, players.tamsin)).toBe(404)
    expect(await statusOf(`DELETE /api/content-reports/${reportId}`, players.mirelle)).toBe(204)
    expect(await isShown(players.mirelle)).toBe(true)
  })

  test("can't be withdrawn after a decision, and content that was taken down is hidden from everybody", async () => {
    const { reportId } = await report(players.mirelle)
    await ask(`PATCH /api/content-reports/${reportId}`, players.kestrel, { status: 'RESOLVED', removeContent: true })
    expect(await statusOf(`DELETE /api/content-reports/${reportId}`, players.mirelle)).toBe(409)
    // Neither of these two has reported the post, so only the decision can have hidden it from
    // them.
    for (const player of [players.tamsin, players.brandt]) {
      expect(await statusOf(`GET /api/posts/${samplePostId(2)}`, player)).toBe(404)
    }
  })

  test('by guests can only be about posts and comments', async () => {
    // Differs from the accepted report only in its target, so the refusal must come from the type.
    const onPlaylist = { ...body, targetType: 'PLAYLIST', targetId: 'playlist-3' }
    expect(await statusOf('POST /api/guest/reports', undefined, body)).toBe(201)
    expect(await statusOf('POST /api/guest/reports', undefined, onPlaylist)).toBe(400)
  })
})

test("two players of whom one has blocked the other can't find each other's content", async () => {
  // Written before the block, to show that a block also covers content that is already there.
  await ask(`POST /api/posts/${samplePostId(1)}/comments`, players.brandt, { body: 'Brandt was here' })
  await ask('POST /api/users/player-brandt/block', players.mirelle)
  const reads = ['feed?limit=50', 'search/global?query=brandt', `posts/${samplePostId(1)}/comments`]
  const answers = await Promise.all(reads.map((read) => ask<object>(`GET /api/${read}`, players.mirelle)))
  // Searches the whole answer as text, so the name is found wherever it is nested, be it as an
  // author, a search result or a commenter.
  expect(answers.map((answer) => JSON.stringify(answer).includes('"displayName":"Brandt"'))).toEqual([
    false,
    false,
    false,
  ])
  // The two sides differ. Mirelle still gets the profile, marked as blocked, which leaves her a
  // way to lift the block, while Brandt is told that hers doesn't exist.
  expect(await ask('GET /api/users/player-brandt/profile', players.mirelle)).toMatchObject({ blockedByViewer: true })
  expect(await statusOf('GET /api/users/player-mirelle/profile', players.brandt)).toBe(404)
  expect(await statusOf('GET /api/follows/users/player-mirelle/followers', players.brandt)).toBe(403)
  expect(await statusOf(`GET /api/posts/${samplePostId(7)}`, players.brandt)).toBe(404)
})

test('a private playlist is only visible to its owner, and only they can add games', async () => {
  const { playlistId } = await ask<{ playlistId: string }>('POST /api/playlists', players.mirelle, {
    title: 'Later',
    isPrivate: true,
  })
  const add = (player: Session, externalGameId: string) =>
    statusOf(`POST /api/playlists/${playlistId}/items/add`, player, { title: '', externalGameId })
  // The calls run one after another, and the order counts. `game-5-nintendo` is a conflict because
  // `game-5` is already in the list and both are taken as the same game. `game-999` isn't known,
  // and Brandt isn't the owner.
  expect([
    await add(players.mirelle, 'game-5'),
    await add(players.mirelle, 'game-5-nintendo'),
    await add(players.mirelle, 'game-999'),
    await add(players.brandt, 'game-6'),
  ]).toEqual([201, 409, 404, 403])
  // Asks with the other edition's ID, and the playlist still counts as containing the game.
  const [newest] = await ask<object[]>('GET /api/playlists/my?externalGameId=game-5-nintendo', players.mirelle)
  expect(newest).toMatchObject({ playlistId, itemCount: 1, containsGame: true })
  // Leaves `isPrivate` out, and the next line checks that this doesn't make the playlist public.
  await ask(`PATCH /api/playlists/${playlistId}`, players.mirelle, { title: 'Much later' })
  expect(await statusOf(`GET /api/playlists/${playlistId}`, players.brandt)).toBe(403)
})

test('a playlist that is changed while its cover is uploaded keeps both changes', async () => {
  const form = new FormData()
  form.append('file', new File([PIXEL], 'cover.gif', { type: 'image/gif' }))
  // Never sent. It only turns the form into bytes, together with the content type that names their
  // boundary.
  const request = new Request(service.url, { method: 'POST', body: form })
  const picture = await request.arrayBuffer()
  const { readable, writable } = new TransformStream<Uint8Array>()
  const writer = writable.getWriter()
  // Not awaited yet, because the body is still to be written. `fetch` demands `duplex: 'half'` for
  // a body that is a stream.
  const upload = fetch(`${service.url}/api/playlists/playlist-1/cover-image`, {
    method: 'PATCH',
    headers: {
      'Content-Type': request.headers.get('content-type') ?? '',
      Authorization: `Bearer ${players.mirelle.access_token}`,
    },
    body: readable,
    duplex: 'half',
  })
  // Sends 20 bytes and holds back the rest, so the upload is still open while the title is
  // changed.
  await writer.write(new Uint8Array(picture.slice(0, 20)))
  await ask('PATCH /api/playlists/playlist-1', players.mirelle, { title: 'Renamed meanwhile' })
  await writer.write(new Uint8Array(picture.slice(20)))
  await writer.close()
  // If the upload saved the playlist as it was at the start of the request, the old title would
  // come back here.
  expect(await (await upload).json()).toMatchObject({ title: 'Renamed meanwhile', hasCustomCoverImage: true })
})

test('the GIF provider checks its key, returns pages, and has real pictures', async () => {
  const gifs = `GET /gifs/api/v1/${GIF_KEY}/gifs`
  interface Answer {
    data: { data: { slug: string; file: { md: { gif: { url: string } } } }[]; has_next: boolean }
  }
  expect(await statusOf('GET /gifs/api/v1/another/gifs/trending')).toBe(401)
  const [one, two] = [await ask<Answer>(`${gifs}/trending?page=1`), await ask<Answer>(`${gifs}/trending?page=2`)]
  // The second page is the last one, so `has_next` must turn false there.
  expect([one.data.has_next, two.data.has_next]).toEqual([true, false])
  const [found] = (await ask<Answer>(`${gifs}/search?q=dead`)).data.data
  const picture = await (await fetch(found?.file.md.gif.url ?? '')).text()
  // A GIF file begins with these six characters, so this shows that the address leads to a picture
  // and not to an error page.
  expect(picture.slice(0, 6)).toBe('GIF89a')
})

async function postPicture({ access_token: token }: Session, key: string, caption = '') {
  const form = new FormData()
  form.append('caption', caption)
  form.append('file', new File([PIXEL], 'a.gif', { type: 'image/gif' }))
  // The content type is left out, because `fetch` has to add it with the boundary of this form.
  const headers = { authorization: `Bearer ${token}`, 'idempotency-key': key }
  const answer = await fetch(`${service.url}/api/posts`, { method: 'POST', headers, body: form })
  return ((await answer.json()) as { postId: string }).postId
}

test('a repeated request only makes one post, even if it comes before the first answer', async () => {
  // The first two requests are under way together, so the service must recognise the key before it
  // has an answer to repeat. The third comes after that answer.
  const [first, again] = await Promise.all([postPicture(players.mirelle, 'one'), postPicture(players.mirelle, 'one')])
  const later = await postPicture(players.mirelle, 'one')
  expect([again, later]).toEqual([first, first])
  // A new key makes a new post, and so does the same key from another player, which gives three
  // different IDs.
  expect(
    new Set([first, await postPicture(players.mirelle, 'two'), await postPicture(players.brandt, 'one')]).size,
  ).toBe(3)
})

test('a line break in a caption counts as one character, although forms contain two', async () => {
  // 733 × 3 + 1 makes 2,200 characters. A form sends each line break as two, which would make
  // 2,933.
  const caption = `${'gg\n'.repeat(733)}!`
  const postId = await postPicture(players.brandt, 'long', caption)
  expect(await ask(`GET /api/posts/${postId}`)).toMatchObject({ caption })
})

test('a repeated comment, share or trim is only made once, and gets the same answer', async () => {
  async function askAgain<Answer>(path: string, body: object): Promise<Answer> {
    const { access_token: token } = players.mirelle
    // The key is the same for the comment, the share and the trim, so a key must only count as
    // repeated within one kind of request.
    const headers = { authorization: `Bearer ${token}`, 'idempotency-key': 'one', 'content-type': 'application/json' }
    const answer = await fetch(service.url + path, { method: 'POST', headers, body: JSON.stringify(body) })
    return (await answer.json()) as Answer
  }
  const comments = `/api/posts/${await postPicture(players.mirelle, 'commented')}/comments`
  const first = await askAgain(comments, { body: 'Once' })
  // The second body differs, yet the first answer comes back: the key decides, not the content.
  expect(await askAgain(comments, { body: 'Twice?' })).toEqual(first)
  expect((await ask<CommentPage>(`GET ${comments}`)).totalComments).toBe(1)

  const clips = await ask<{ cloudClipId: string; origin: string }[]>('GET /api/cloud-clips', players.mirelle)
  // Passes over clips that came to Mirelle through a share, so that she shares and trims one of
  // her own.
  const own = clips.find(({ origin }) => origin !== 'SHARE_CONNECT')
  const share = () => askAgain(`/api/cloud-clips/${own?.cloudClipId}/share`, { recipientIds: ['player-halvard'] })
  const delivery = { delivered: ['player-halvard'], alreadyHeld: [] }
  // The repeated share still reports the player under `delivered`. Carried out anew, it would find
  // that he already holds the clip.
  expect([await share(), await share()]).toMatchObject([delivery, delivery])
  const cut = () => askAgain(`/api/cloud-clips/${own?.cloudClipId}/trim`, { startSeconds: 0, endSeconds: 1 })
  const { cloudClipId } = (await cut()) as CloudClip
  expect(await cut()).toMatchObject({ cloudClipId })
})

/*
 * Tests over HTTP which notifications players get, and when these are merged, limited, translated
 * or taken back. Each test starts from reset data with five players signed in, counts what the
 * sample data already put in a list, acts as one player and then reads the list of another. The
 * tests share one service, whose clock they can move forward.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { PIXEL } from '../media/pixel.ts'
import { samplePostId } from '../posts/sample-ids.ts'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

const MINUTE_MS = 60_000
const DAY_MS = 86_400_000
const NAMES = ['mirelle', 'brandt', 'tamsin', 'sefa', 'kestrel'] as const

/**
 * Added to the real time. It isn't set back between tests, so the service's clock never jumps into
 * the past.
 */
let passedMs = 0
/**
 * Replaced at each sign-in. Sessions taken from it earlier in a test are then the old ones.
 */
let players: Record<(typeof NAMES)[number], Session>

const service = runTestService({ now: () => Date.now() + passedMs })
const { ask, statusOf } = service

async function signInAll() {
  const sessions = NAMES.map(async (name) => [name, await service.as(name)])
  players = Object.fromEntries(await Promise.all(sessions))
}

beforeEach(async () => {
  await ask('POST /__test/reset')
  await signInAll()
})

interface Notice {
  type: string
  title: string
  body: string
  metadata: { postId?: string; requestId?: string; summary?: string }
}
/** The player's notifications, newest first, without the `known` ones from before the test. */
async function bellOf(session: Session, known = 0) {
  // The whole list must fit into this limit, or the known ones are cut off and the count is wrong.
  const { items } = await ask<{ items: Notice[] }>('GET /api/notifications?limit=100', session)
  // The known ones are the oldest, so they stand at the end: of 5 items with 3 known, the first 2
  // are returned. This needs all known ones to be still listed.
  return items.slice(0, items.length - known)
}
const countOf = async (session: Session) => (await bellOf(session)).length

async function postAs(author: Session, caption: string) {
  const form = new FormData()
  form.append('caption', caption)
  form.append('file', new File([PIXEL], 'a.gif', { type: 'image/gif' }))
  // The content type is left out, because `fetch` must set it itself with the boundary of the
  // form.
  const headers = { Authorization: `Bearer ${author.access_token}` }
  const answer = await fetch(`${service.url}/api/posts`, { method: 'POST', headers, body: form })
  return (await answer.json()) as { postId: string }
}

test.each([
  ['accepted', (id = '') => [`POST /api/connections/requests/${id}/accept`]],
  ['denied', (id = '') => [`POST /api/connections/requests/${id}/deny`]],
  ['denied as a follower is removed', () => ['DELETE /api/follows/followers/player-sefa']],
  ['ended by a block', () => ['POST /api/users/player-sefa/block', 'DELETE /api/users/player-sefa/block']],
])('when a follow request is %s, its notification is gone', async (_, callsFor) => {
  const { sefa, mirelle } = players
  // A private account turns the follow into a request, whose id is in the notification.
  await ask('PATCH /api/users/player-mirelle', mirelle, { privateAccount: true })
  const before = await countOf(mirelle)
  await ask('POST /api/follows/player-mirelle', sefa)
  const [notice] = await bellOf(mirelle, before)
  // One after the other, since the block must come before its end. It is lifted before the count
  // because the list leaves out players with whom there is a block, which would hide a
  // notification that was still stored.
  for (const call of callsFor(notice?.metadata.requestId)) await ask(call, mirelle)
  expect(await countOf(mirelle)).toBe(before)
})

describe('an action that is undone and repeated only causes one notification a day', () => {
  const MIRELLE = 'player-mirelle'
  const post = `/api/posts/${samplePostId(7)}`
  test.each<[name: string, act: string, undo: string]>([
    ['a like', `PATCH ${post}/like`, `PATCH ${post}/unlike`],
    ['a follow', `POST /api/follows/${MIRELLE}`, `DELETE /api/follows/${MIRELLE}`],
    ['a request', `POST /api/connections/requests/${MIRELLE}`, `DELETE /api/connections/${MIRELLE}`],
  ])('%s', async (name, act, undo) => {
    const { sefa, mirelle } = players
    const isRequest = name === 'a request'
    if (isRequest) await ask(`PATCH /api/users/${MIRELLE}`, mirelle, { privateAccount: true })
    const before = await countOf(mirelle)
    for (let time = 0; time < 3; time++) {
      // Undoing first makes it irrelevant whether the sample data already holds the like or the
      // follow. Each round ends with the act in force.
      await ask(undo, sefa, {})
      await ask(act, sefa, {})
    }
    expect(await bellOf(mirelle, before)).toHaveLength(1)
    const mailbox = await (await service.call('GET /mailbox?to=mirelle@kestova.example')).text()
    // Of the three, a request alone is also sent by mail, and once despite three rounds. `match`
    // gives null when nothing is found, hence the empty list.
    expect(mailbox.match(/<h2.*Sefa/g) ?? []).toHaveLength(isRequest ? 1 : 0)
    // A day later the same act counts as news again. A like or a follow then adds a second
    // notification to the first, while undoing a request has removed the earlier one.
    passedMs += DAY_MS
    await signInAll()
    for (const route of [undo, act]) await ask(route, players.sefa, {})
    expect(await bellOf(players.mirelle, before), 'a request goes when it is taken back').toHaveLength(
      isRequest ? 1 : 2,
    )
  })

  test('adding and deleting a name in a description', async () => {
    const { sefa, mirelle } = players
    const before = await countOf(mirelle)
    const list = { title: 'For her', isPrivate: false }
    const { playlistId } = await ask<{ playlistId: string }>('POST /api/playlists', sefa, list)
    // The first text notifies her. The later ones change the body of that same notification, which
    // is why it ends as the last text.
    for (const description of ['Hey @mirelle', 'Hey', 'Hey @mirelle', 'Hey', '@mirelle!'])
      await ask(`PATCH /api/playlists/${playlistId}`, sefa, { description })
    expect(await bellOf(mirelle, before)).toMatchObject([{ type: 'MENTIONED_IN_CONTENT', body: '@mirelle!' }])
    // Each new playlist has its own id, so the rule of one a day per target doesn't hold these
    // back. The daily limit does: with the one from above, 20 remain of 26.
    for (let time = 0; time < 25; time++) {
      await ask('POST /api/playlists', sefa, { ...list, title: `For her, ${time}`, description: 'Hey @mirelle' })
    }
    expect(await bellOf(mirelle, before), 'in ever new ones').toHaveLength(20)
  })

  test('each comment causes its own notification, and all ways to the same action share a limit', async () => {
    const { sefa, mirelle } = players
    const before = await countOf(mirelle)
    for (const body of ['gg', 'gg']) await ask(`POST ${post}/comments`, sefa, { body })
    expect(await bellOf(mirelle, before)).toHaveLength(2)

    const ways = ['follows', 'connections/requests'].map((way) => `POST /api/${way}/player-tamsin`)
    const statuses = []
    // 31 rounds over two routes make 62 attempts. Both attempts of the last round must be refused.
    for (let time = 0; time < 31; time++) for (const way of ways) statuses.push(await statusOf(way, players.kestrel))
    expect(statuses.slice(-2)).toEqual([429, 429])
  })
})

test('a player who doesn’t answer is only notified so often a day of what another writes', async () => {
  const { sefa, mirelle } = players
  const before = await countOf(mirelle)
  const comments = `POST /api/posts/${samplePostId(2)}/comments`
  async function call(times: number) {
    for (let time = 0; time < times; time++) await ask(comments, sefa, { body: `Hey @mirelle, ${time}` })
    passedMs += MINUTE_MS
  }
  await call(25)
  await call(25)
  // 50 comments named her, and the last 10 added nothing to her list.
  expect(await bellOf(mirelle, before)).toHaveLength(40)
  // Her answer lets his notifications through again, so the next three all arrive: 40 + 3.
  await ask(comments, mirelle, { body: 'Yes, @sefa?' })
  await call(3)
  expect(await bellOf(mirelle, before)).toHaveLength(43)
})

test('notifications and mails are written in the language that the player uses now', async () => {
  const { sefa, mirelle } = players
  await ask(`PATCH /api/posts/${samplePostId(7)}/like`, sefa, {})
  expect(await bellOf(mirelle)).toContainEqual(expect.objectContaining({ title: 'Sefa liked your post' }))
  // Nothing new happens after this. The same stored notification is put into words each time it is
  // read, so its title changes with the language.
  await ask('PATCH /api/users/me/locale', mirelle, { locale: 'de-DE' })
  const bell = await bellOf(mirelle)
  const summary = 'gefällt dein Beitrag'
  expect(bell).toContainEqual(
    expect.objectContaining({ title: `Sefa ${summary}`, metadata: expect.objectContaining({ summary }) }),
  )
  expect(bell).toContainEqual(expect.objectContaining({ title: 'Freund eines Freundes', body: 'Folge 5 Personen' }))

  await ask('PATCH /api/users/player-mirelle', mirelle, { privateAccount: true })
  // Any existing follow is ended first, so that the next one becomes a request, which is sent by
  // mail.
  for (const method of ['DELETE', 'POST']) await ask(`${method} /api/follows/player-mirelle`, players.brandt)
  const mailbox = await (await service.call('GET /mailbox?to=mirelle@kestova.example')).text()
  expect(mailbox).toMatch(/Brandt möchte dir folgen[^]*Kestova öffnen/)
})

test('texts are only quoted to players who may read them, and removed when they are deleted', async () => {
  const { brandt, mirelle, tamsin, sefa } = players
  const counts = { mirelle: await countOf(mirelle), tamsin: await countOf(tamsin), sefa: await countOf(sefa) }
  const write = (session: Session, path: string, body: object) =>
    ask<{ commentId: string }>(`POST /api/posts/${path}/comments`, session, body)

  await ask('PATCH /api/users/player-mirelle', mirelle, { privateAccount: true })
  // Making the account private isn't enough, as a follower could still see the post.
  await ask('DELETE /api/follows/followers/player-sefa', mirelle)
  await write(brandt, samplePostId(7), { body: 'Don’t tell @sefa' })
  expect(await bellOf(sefa, counts.sefa), 'under a private player’s post').toEqual([])

  const { commentId } = await write(tamsin, samplePostId(2), { body: 'First' })
  await ask('POST /api/users/player-tamsin/block', mirelle)
  await write(sefa, samplePostId(2), { body: 'Ask @mirelle', parentCommentId: commentId })
  // Searches for the text instead of counting, since the block also hides older notifications from
  // Tamsin.
  const toMirelle = (await bellOf(mirelle)).filter(({ body }) => body === 'Ask @mirelle')
  expect(toMirelle, 'under a blocked player’s comment').toEqual([])
  expect(await bellOf(tamsin, counts.tamsin)).toMatchObject([{ type: 'COMMENT_REPLIED', body: 'Ask @mirelle' }])

  const reply = await write(brandt, samplePostId(2), { body: 'My address is', parentCommentId: commentId })
  expect((await bellOf(tamsin))[0]).toMatchObject({ body: 'My address is' })
  await ask(`DELETE /api/posts/${samplePostId(2)}/comments/${reply.commentId}`, brandt)
  // The deleted reply takes its own notification with it and leaves the one from Sefa's reply.
  expect(await bellOf(tamsin, counts.tamsin)).toMatchObject([{ body: 'Ask @mirelle' }])
})

test('players named in a post are notified once, and friends only get one notification', async () => {
  const { brandt, mirelle, tamsin, kestrel } = players
  const before = { mirelle: await countOf(mirelle), tamsin: await countOf(tamsin), kestrel: await countOf(kestrel) }
  const { postId } = await postAs(brandt, 'With @mirelle')
  expect(await bellOf(mirelle, before.mirelle)).toMatchObject([{ type: 'MENTIONED_IN_POST', metadata: { postId } }])
  // Names that were in the caption before are left out, so Tamsin is told and Mirelle isn't told
  // again.
  await ask(`PATCH /api/posts/${postId}`, brandt, { caption: 'With @mirelle and @tamsin' })
  expect((await bellOf(tamsin))[0]).toMatchObject({ type: 'MENTIONED_IN_POST', metadata: { postId } })
  expect(await bellOf(mirelle, before.mirelle)).toHaveLength(1)

  // This caption is held back for staff. The mention is sent once the post is approved, as others
  // can't read it before.
  const held = await postAs(brandt, 'My nudes, @mirelle')
  expect(await bellOf(mirelle, before.mirelle), 'held back').toHaveLength(1)
  const approval = { action: 'APPROVE', rating: 'FRIENDLY', seenRating: 'INAPPROPRIATE' }
  await ask(`PATCH /api/management/content-safety/${held.postId}`, kestrel, approval)
  expect((await bellOf(mirelle))[0]).toMatchObject({ type: 'MENTIONED_IN_POST', metadata: { postId: held.postId } })
  await ask(`DELETE /api/posts/${held.postId}`, brandt)
  await ask(`DELETE /api/posts/${postId}`, brandt)
  // Deleting the posts takes back both mentions, the one from the approved post too.
  expect(await bellOf(mirelle, before.mirelle)).toEqual([])
})

test('a mention still means the same player after another has taken the name', async () => {
  const { brandt, tamsin, sefa } = players
  const comments = `/api/posts/${samplePostId(7)}/comments`
  await ask(`POST ${comments}`, brandt, { body: 'Well played @Tamsin' })
  const { postId } = await postAs(brandt, 'By @Tamsin')
  const rename = (session: Session, displayName: string) =>
    ask(`PATCH /api/users/player-${session === tamsin ? 'tamsin' : 'sefa'}`, session, { displayName })
  // Gives the ids of the players mentioned in the newest comment and in the post, in this order.
  const mentioned = async () => {
    const { content } = await ask<{ content: { mentions: { userId: string }[] }[] }>(`GET ${comments}`)
    const post = await ask<{ mentions: { userId: string }[] }>(`GET /api/posts/${postId}`)
    return [content[0], post].map((each) => each?.mentions.map(({ userId }) => userId))
  }
  expect(await mentioned()).toEqual([['player-tamsin'], ['player-tamsin']])
  await rename(tamsin, 'Tamsinette')
  await rename(sefa, 'Tamsin')
  // Saved while Sefa has the name. The mention must not pass to her, even though the text is
  // written anew.
  await ask(`PATCH /api/posts/${postId}`, brandt, { caption: 'By @Tamsin!' })
  expect(await mentioned()).toEqual([[], []])
  // Sefa gives the name up before Tamsin takes it back, after which both texts mean Tamsin again.
  await rename(sefa, 'Sefa')
  await rename(tamsin, 'Tamsin')
  expect(await mentioned()).toEqual([['player-tamsin'], ['player-tamsin']])
})

test('the newest twenty devices of a player are kept', async () => {
  const phones = Array.from({ length: 20 }, (_, index) => `phone-${index + 1}`)
  // Registering `phone-1` again makes it one of the newest. `phone-21` then pushes out `phone-2`,
  // now the oldest, which leaves 3 to 20, 1 and 21.
  for (const token of [...phones, 'phone-1', 'phone-21'])
    await ask('POST /api/notifications/devices', players.mirelle, { token, platform: 'IOS' })
  const file = join(service.dataFolder, 'devices.json')
  const kept = [...phones.slice(2), 'phone-1', 'phone-21'].map((token) => expect.objectContaining({ token }))
  // Polls, because the file may be written later than the request is answered.
  await expect.poll(() => JSON.parse(readFileSync(file, 'utf8'))).toEqual(kept)
})

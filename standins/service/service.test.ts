/*
 * Runs the real service on a folder of its own and checks it from outside over HTTP: sign-in,
 * access rules, uploads, pages, the event stream and what survives a restart. The tests share one
 * service, one data folder and one clock, all of which are put back before each test by a reset.
 * Some tests close the service, edit its files and start it again, so helpers read the current
 * service when called. Sessions come from signing in as sample players, and control routes under
 * /__test cause expiry, failures and dropped streams.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { get, type IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import type { CloudClip } from './clips/records.ts'
import { PIXEL } from './media/pixel.ts'
import { STORAGE_BYTES } from './media/uploads.ts'
import { samplePostId } from './posts/sample-ids.ts'
import { startService, type RunningService } from './service.ts'
import { askForToken, authorize, callAs, signInAs, type Session } from './sign-in-as.ts'

const MINUTE_MS = 60_000

let dataFolder: string
let service: RunningService
/**
 * The service reads this variable through its now function, so adding to it lets time pass at
 * once, without waiting.
 */
let time = Date.now()

async function start() {
  // Port 0 lets the system choose a free port, so the address can differ after each restart.
  // Nothing should hold on to service.url across one.
  service = await startService({ port: 0, dataFolder, controls: true, films: false, now: () => time })
}

beforeAll(async () => {
  dataFolder = mkdtempSync(join(tmpdir(), 'kestova-service-'))
  await start()
})
beforeEach(async () => {
  // The clock goes back first, so that the reset already runs in the present and not in the future
  // that the last test left behind.
  time = Date.now()
  await call('POST /__test/reset')
})
afterAll(async () => {
  // The service has to end before its folder is deleted, or it could still write there.
  await service.close()
  rmSync(dataFolder, { recursive: true })
})

const read = async <Body>(response: Response) => (await response.json()) as Body

const as = (name: string) => signInAs(service.url, `email|player-${name}`)

const call = (route: string, session?: Session, body?: unknown) => callAs(service.url, route, session, body)

/**
 * The changes are spread last, so a test can spoil a single field of an otherwise correct
 * exchange.
 */
const exchange = ({ code, verifier, redirectUri }: Awaited<ReturnType<typeof authorize>>, changes = {}) =>
  askForToken(service.url, {
    grant_type: 'authorization_code',
    code,
    redirect_uri: redirectUri,
    code_verifier: verifier,
    ...changes,
  })
const refresh = (token: string) => askForToken(service.url, { grant_type: 'refresh_token', refresh_token: token })

/**
 * Opens the event stream of a player. Passing an event id makes it a reconnection that asks for
 * what came after that event.
 */
async function listen(session: Session, lastEventId?: string) {
  const headers = {
    Authorization: `Bearer ${session.access_token}`,
    ...(lastEventId && { 'Last-Event-ID': lastEventId }),
  }
  const response = await fetch(`${service.url}/api/notifications/events`, { headers })
  const reader = response.body?.pipeThrough(new TextDecoderStream()).getReader()
  // The text grows over all calls, so a part that has arrived earlier is found at once. An event
  // split over several chunks is found too, because the search runs over the whole text.
  let text = ''
  return {
    async until(part: string) {
      // Resolves as soon as the part is there and throws if the stream ends before. A stream that
      // stays open without it keeps the test waiting until its timeout.
      while (!text.includes(part)) {
        const { done, value } = (await reader?.read()) ?? { done: true }
        if (done) throw new Error(`The stream ended without ${part}: ${text}`)
        text += value
      }
      return text
    },
  }
}

describe('signing in', () => {
  const choice = { account: 'email|player-mirelle', answer: 'sign-in' }

  test('a sign-in code can be exchanged for tokens once, by the client that asked for it', async () => {
    const answer = await authorize(service.url, choice)
    expect(answer.state).toBe(answer.sentState)
    const response = await exchange(answer)
    const session = await read<Session>(response)
    expect(await (await call('GET /api/users/authorized', session)).json()).toMatchObject({ displayName: 'mirelle' })

    // The second use of the code fails, and it also ends the session that came from the first, so
    // that session's unused refresh token is refused as well.
    const again = await exchange(answer)
    expect(await again.json()).toMatchObject({ error: 'invalid_grant' })
    expect((await refresh(session.refresh_token)).status, 'a code used twice was stolen').toBe(400)

    // Each attempt asks for a new code, as a used one would fail for that reason alone. One
    // attempt has a wrong verifier, the other a redirect address that differs from the one the
    // code was issued for.
    for (const changes of [{ code_verifier: 'x'.repeat(64) }, { redirect_uri: `${service.url}/authorize` }]) {
      expect((await exchange(await authorize(service.url, choice), changes)).status).toBe(400)
    }
  })

  test('a refresh token works once, and its second use ends the session', async () => {
    const first = await as('mirelle')
    const second = await read<Session>(await refresh(first.refresh_token))
    // The first token is used again ten seconds after it was replaced. The third has never been
    // used, yet it is refused too, because the reuse ends the whole chain.
    time += 10_000
    const third = await read<Session>(await refresh(second.refresh_token))
    expect(await (await refresh(first.refresh_token)).json()).toMatchObject({ error: 'invalid_grant' })
    expect((await refresh(third.refresh_token)).status).toBe(400)
  })

  test('a sign-out ends the session that its refresh token belongs to, and no other', async () => {
    const [here, elsewhere] = [await as('mirelle'), await as('mirelle')]
    const renewed = await read<Session>(await refresh(here.refresh_token))
    // This token has been used up by the refresh above, but it still identifies its session, so
    // the renewed token stops working. The second sign-in of the same player is untouched.
    const body = new URLSearchParams({ token: here.refresh_token })
    await fetch(`${service.url}/identity/oauth/revoke`, { method: 'POST', body })
    const statuses = [renewed, elsewhere].map(async (session) => (await refresh(session.refresh_token)).status)
    expect(await Promise.all(statuses)).toEqual([400, 200])
  })

  test('Cancel returns to the client, and a foreign address is never redirected to', async () => {
    expect(await authorize(service.url, { answer: 'cancel' })).toMatchObject({ status: 303, error: 'access_denied' })
    // Without a known redirect address there is nowhere to send the error, so the answer is a
    // plain 400 with no Location. The unsupported challenge method, in contrast, is reported as an
    // error of the request.
    const foreign = await authorize(service.url, choice, { redirect_uri: 'https://elsewhere.example/authorize' })
    expect([foreign.status, foreign.location]).toEqual([400, null])
    expect(await authorize(service.url, choice, { code_challenge_method: 'plain' })).toMatchObject({
      error: 'invalid_request',
    })
  })

  test('access tokens expire by their time, and at once when a test asks for it', async () => {
    const session = await as('mirelle')
    const status = async (each: Session) => (await call('GET /api/users/authenticated', each)).status
    // Only access tokens are expired by this: the refresh token of the same session still gets a
    // fresh one.
    await call('POST /__test/expire-tokens', undefined, {})
    expect(await status(session)).toBe(401)
    const fresh = await read<Session>(await refresh(session.refresh_token))
    expect(await status(fresh)).toBe(200)
    // Goes one second past the token's life: for an expires_in of 600, the clock moves on by
    // 601,000 ms.
    time += fresh.expires_in * 1000 + 1000
    expect(await status(fresh)).toBe(401)
  })

  test('a new account without a profile is recognised', async () => {
    const session = await signInAs(service.url, 'new')
    expect((await call('GET /api/users/authorized', session)).status).toBe(404)
    const profile = { displayName: 'Mirelle', birthDate: '2001-02-03' }
    // The name differs from the sample player's only in its capital, so this also checks that
    // names are compared without regard to case.
    expect((await call('POST /api/users', session, profile)).status, 'somebody has this name').toBe(409)
    expect((await call('POST /api/users', session, { ...profile, displayName: 'Marrow' })).status).toBe(201)
    expect(await (await call('GET /api/users/authorized', session)).json()).toMatchObject(
      profile && { displayName: 'Marrow' },
    )
  })
})

// Each row gives a route, the sample player who calls it or undefined for nobody, and the expected
// status. The encoded slashes in the last rows keep the dots from being resolved as path steps
// before the request is sent.
test.each([
  ['GET /api/users/authorized', undefined, 401],
  ['GET /api/config/FRONTEND_VERSION', undefined, 200],
  ['GET /api/config/DESKTOP_MIN_VERSION', undefined, 200],
  ['GET /api/config/SOMETHING', undefined, 404],
  ['GET /api/management', 'mirelle', 204],
  ['GET /api/management', 'kestrel', 200],
  ['PATCH /api/users/player-mirelle', 'brandt', 403],
  ['DELETE /api/users/player-mirelle', 'kestrel', 403],
  ['GET /api/cloud-clips/clip-1', 'brandt', 403],
  ['PATCH /api/cloud-clips/clip-1/title', 'brandt', 403],
  ['GET /api/cloud-clips/clip-1', 'mirelle', 200],
  [`DELETE /api/posts/${samplePostId(1)}`, 'mirelle', 403],
  ['DELETE /api/notifications/notification-1', 'brandt', 404],
  ['GET /api/follows/users/player-quietmoth/followers', 'mirelle', 403],
  ['GET /api/nothing/here', 'mirelle', 404],
  ['GET /storage/pictures/%2e%2e%2fservice.ts', undefined, 403],
  ['GET /%2e%2e%2f%2e%2e%2fpackage.json', undefined, 404],
])('%s, called as %s, answers %i', async (route, player, status) => {
  const body = route.startsWith('PATCH') ? { title: 'Mine now' } : undefined
  const session = player ? await as(player) : undefined
  // The users route refuses unknown keys, so it is sent a bio instead of a title. The body is then
  // valid, and the 403 comes from the ownership rule.
  const response = await call(route, session, route.includes('/users/') && body ? { bio: 'Mine now' } : body)
  expect(response.status).toBe(status)
})

test.each([
  [undefined, false],
  ['sefa', false],
  ['mirelle', true], // follows him
  ['brandt', true],
])('to %s, a private player’s post shows: %s', async (name, isShown) => {
  // The reset before each test makes the account public again, so each row has to set it to
  // private.
  await call('PATCH /api/users/player-brandt', await as('brandt'), { privateAccount: true })
  const session = name ? await as(name) : undefined
  // The same post is sought in four ways: in the feed, by its id, by its slug and in the author's
  // list. A rule that is missing from one of them would show up here.
  const reads = [
    session ? 'feed' : 'guest/feed',
    `posts/${samplePostId(2)}`,
    'posts/slug/third-to-first-in-one-corner-2',
    'posts/by-user/player-brandt',
  ]
  // The answers are compared as text, whatever their status, so a refusal and a list without the
  // post both count as not shown.
  const answers = await Promise.all(reads.map(async (path) => (await call(`GET /api/${path}`, session)).text()))
  expect(answers.map((text) => text.includes('Third to first'))).toEqual(reads.map(() => isShown))
})

test.each([
  ['127.0.0.1', 200],
  ['localhost', 200],
  ['192.168.0.7', 200],
  ['a-page-that-moved-here.example', 421],
])('a request to the host name %s answers %i', async (name, status) => {
  const host = `${name}:${service.port}`
  // The connection goes to the service's own address while the Host header carries the name under
  // test, which node:http sends as given.
  const answer = await new Promise<IncomingMessage>((done) =>
    get(`${service.url}/kestova-config.json`, { headers: { host } }, done),
  )
  // The body isn't looked at, but it has to be drained so that the connection can be released.
  answer.resume()
  expect(answer.statusCode).toBe(status)
})

describe('uploading a clip', () => {
  // Begins like an MP4 file, with a length and "ftyp", so that it passes for a video. Each
  // character is a single byte in UTF-8, so content.length, 41, is also the size in bytes.
  const content = '\0\0\0\x18ftypisom, pretend that this is a film'
  const hash = createHash('sha256').update(content).digest('hex')

  async function announce(session: Session, contentHash = hash) {
    const announced = { filename: 'a.mp4', contentType: 'video/mp4', sizeBytes: content.length, contentHash }
    return read<{ uploadId: string; uploadUrl: string }>(
      await call('POST /api/cloud-clips/presign', session, announced),
    )
  }
  const send = (url: string, body = content) =>
    fetch(url, { method: 'PUT', headers: { 'Content-Type': 'video/mp4' }, body })

  test('keeps the file, and recognises it when it is sent again', async () => {
    const session = await as('mirelle')
    const { uploadId, uploadUrl } = await announce(session)
    // A commit before the file has arrived is refused, but it doesn't spoil the upload: the same
    // uploadId works below.
    expect((await call('POST /api/cloud-clips/commit', session, { uploadId })).status, 'nothing has arrived').toBe(409)
    expect((await send(uploadUrl)).status).toBe(200)
    const response = await call('POST /api/cloud-clips/commit', session, { uploadId, title: 'Nice' })
    const clip = await read<{ cloudClipId: string; clipUrl: string }>(response)
    expect(clip).toMatchObject({ title: 'Nice', status: 'READY', contentHash: hash })
    expect(await (await fetch(clip.clipUrl)).text()).toBe(content)
    // The hash alone is enough to recognise the content, so the second announcement gets the
    // existing clip's id and no address to send to.
    expect(await announce(session)).toEqual({ alreadyInLibrary: clip.cloudClipId })
  })

  test("refuses a file that differs from the announced one, and an address that it didn't give out", async () => {
    const session = await as('mirelle')
    const { uploadId, uploadUrl } = await announce(session, 'a'.repeat(64))
    // The properties are evaluated from top to bottom, each waiting for its answer. The honest
    // file must arrive before the commit, or that would fail with 409 for a missing file instead
    // of 422 for the wrong hash. The tampered address claims another size: size=41 becomes
    // size=141.
    const statuses = {
      longer: (await send(uploadUrl, `${content}!`)).status,
      tampered: (await send(uploadUrl.replace('size=', 'size=1'))).status,
      honest: (await send(uploadUrl)).status,
      wrongHash: (await call('POST /api/cloud-clips/commit', session, { uploadId })).status,
      stranger: (await call('POST /api/cloud-clips/commit', await as('brandt'), { uploadId })).status,
    }
    expect(statuses).toEqual({ longer: 400, tampered: 403, honest: 200, wrongHash: 422, stranger: 403 })
    // After sixteen minutes the address is no longer accepted, even for the right content.
    time += 16 * MINUTE_MS
    expect(await (await send(uploadUrl)).json()).toMatchObject({ code: 'ADDRESS_EXPIRED' })
  })

  test('cannot be exchanged any more once it is in the library, and a late cancel deletes nothing', async () => {
    const session = await as('mirelle')
    const { uploadId, uploadUrl } = await announce(session)
    await send(uploadUrl)
    const commit = async () =>
      read<{ cloudClipId: string; clipUrl: string }>(await call('POST /api/cloud-clips/commit', session, { uploadId }))
    // Two commits at the same moment must give one and the same clip, and so must the repeated one
    // further down.
    const [clip, again] = await Promise.all([commit(), commit()])
    expect(again).toEqual(clip)
    // "bomb" is as long as "film", so the size doesn't give the exchange away. The address still
    // accepts the file, but the clip in the library must keep the first content.
    expect((await send(uploadUrl, content.replace('film', 'bomb'))).status).toBe(200)
    await call(`DELETE /api/posts/clip/staged/${uploadId}`, session)
    expect(await commit()).toEqual(clip)
    expect(await (await fetch(clip.clipUrl)).text()).toBe(content)
  })

  test('leaves nothing on the disk if the clip is deleted just before the service ends', async () => {
    const session = await as('mirelle')
    const { uploadId, uploadUrl } = await announce(session)
    await send(uploadUrl)
    const clip = await read<CloudClip>(await call('POST /api/cloud-clips/commit', session, { uploadId }))
    await call(`DELETE /api/cloud-clips/${clip.cloudClipId}`, session)
    // Closing right after the deletion checks that the removal of the files isn't lost with the
    // end of the service. The folder is read only after the new start.
    await service.close()
    await start()
    const files = readdirSync(join(dataFolder, 'files', 'uploads', 'player-mirelle'))
    expect(files.filter((name) => name.startsWith(uploadId))).toEqual([])
  })

  test('is refused when others that were announced at the same time have filled the storage', async () => {
    await service.close()
    const file = join(dataFolder, 'cloud-clips.json')
    const [clip, ...others] = JSON.parse(readFileSync(file, 'utf8')) as CloudClip[]
    // Leaves room for exactly one more file of 41 bytes. Both announcements are accepted, because
    // neither file counts yet, but only one commit can fit.
    const large = { ...clip, cloudClipId: 'large', ownerId: 'player-brandt', sizeBytes: STORAGE_BYTES - content.length }
    writeFileSync(file, JSON.stringify([clip, large, ...others]))
    await start()
    const session = await as('brandt')
    const uploads = await Promise.all([announce(session), announce(session)])
    await Promise.all(uploads.map(({ uploadUrl }) => send(uploadUrl)))
    const commits = uploads.map(({ uploadId }) => call('POST /api/cloud-clips/commit', session, { uploadId }))
    // Either commit may win, so the statuses are sorted before they are compared.
    expect((await Promise.all(commits)).map(({ status }) => status).toSorted()).toEqual([201, 507])
  })

  test('refuses a list of other films, which browsers would play', async () => {
    const { uploadUrl } = await announce(await as('mirelle'))
    // The list has 37 characters and is padded with spaces to the announced 41. The size is
    // therefore right, and the 415 is owed to the content alone.
    const list = '#EXTM3U\n#EXTINF:2,\nhttp://127.0.0.1/a'.padEnd(content.length)
    expect((await send(uploadUrl, list)).status).toBe(415)
  })
})

test('only the client may frame the site’s pages, except for the one that shows videos to the apps', async () => {
  const framers: (string | undefined)[] = []
  for (const path of ['/desktop-auth-callback', '/youtube-embed', '/youtube-embed.html?v=a']) {
    const { headers } = await fetch(service.url + path)
    // Takes what follows frame-ancestors up to the next semicolon. Undefined means that the page
    // sends no such rule, as is expected for both spellings of the video page.
    framers.push(/frame-ancestors ([^;]+)/.exec(headers.get('content-security-policy') ?? '')?.[1])
  }
  expect(framers).toEqual([expect.stringMatching(/^'self' http/), undefined, undefined])
})

test('a picture in a text is still there when the text is read again', async () => {
  const session = await as('mirelle')
  async function send(type: string) {
    const body = new FormData()
    // The bytes are the same picture each time and only the declared type changes, so the refusals
    // at the end depend on the type.
    body.append('file', new File([PIXEL], 'a', { type }))
    const headers = { Authorization: `Bearer ${session.access_token}` }
    return fetch(`${service.url}/api/descriptions/images`, { method: 'POST', headers, body })
  }
  const address = await read<string>(await send('image/png'))
  // A year passes, since an address within a stored text must not expire like an upload address
  // does.
  time += 365 * 24 * 60 * MINUTE_MS
  expect(PIXEL.equals(Buffer.from(await (await fetch(address)).arrayBuffer()))).toBe(true)
  // The clock goes back before the next uploads, which use the same access token and would
  // otherwise depend on it lasting a year.
  time = Date.now()
  expect([(await send('image/svg+xml')).status, (await send('video/mp4')).status]).toEqual([415, 415])
})

describe('the event stream', () => {
  test('carries what other players do, and what a test sends', async () => {
    const [mirelle, sefa] = [await as('mirelle'), await as('sefa')]
    const stream = await listen(mirelle)
    await call('POST /api/follows/player-mirelle', sefa)
    // Captures the event's id along with its data. The id is used at the end to continue from this
    // very event.
    const first = /id: (\S+)\ndata: (.*"NEW_FOLLOWER".*)\n/.exec(await stream.until('"NEW_FOLLOWER"'))
    expect(JSON.parse(first?.[2] ?? '')).toMatchObject({
      metadata: { actorDisplayName: 'Sefa' },
      targetUserId: 'player-mirelle',
    })

    time += 1000
    await call('POST /__test/notify', undefined, { player: 'mirelle', type: 'NEWS_DIGEST', title: 'This week' })
    // A change of the configuration travels over the same stream, but as an event with a name of
    // its own.
    await call('PUT /__test/config/DESKTOP_MIN_VERSION', undefined, { value: '9.0.0' })
    expect(await stream.until('9.0.0')).toContain('event: version-floor\n')

    await call('POST /__test/streams', undefined, { state: 'dropped' })
    await expect(stream.until('never sent')).rejects.toThrow('terminated')
    // The digest was sent after the follower event, so a reconnection that names that event must
    // deliver it again.
    await (await listen(mirelle, first?.[1])).until('NEWS_DIGEST')
  })

  test('reaches fifty windows of a player, then the oldest makes room', async () => {
    const [halvard, mirelle] = [await as('halvard'), await as('mirelle')]
    const [other, first, second] = [await listen(halvard), await listen(mirelle), await listen(mirelle)]
    // Two streams are open already, and windows 3 to 51 add 49, which makes 51. The last one
    // pushes out the first. Halvard's stream is older still but stays, because the limit is
    // counted for each player.
    for (let window = 3; window <= 51; window++) await listen(mirelle)
    await expect(first.until('never sent')).rejects.toThrow('terminated')
    for (const player of ['mirelle', 'halvard'])
      await call('POST /__test/notify', undefined, { player, type: 'NEWS_DIGEST' })
    await Promise.all([second.until('NEWS_DIGEST'), other.until('NEWS_DIGEST')])
  })

  test('also tells open pages of events for which the player wants no notifications', async () => {
    const [mirelle, sefa] = [await as('mirelle'), await as('sefa')]
    // Switching the notification off doesn't hold the event back: it still arrives, but already
    // marked as dismissed.
    const updates = [{ type: 'NEW_FOLLOWER', inAppEnabled: false }]
    await call('PATCH /api/notifications/preferences', mirelle, { updates })
    const stream = await listen(mirelle)
    await call('POST /api/follows/player-mirelle', sefa)
    expect(await stream.until('"NEW_FOLLOWER"')).toMatch(/"dismissedAt":"/)
  })
})

test('changes are kept after a restart, and a damaged file is set aside', async () => {
  let session = await as('mirelle')
  await call('PATCH /api/users/player-mirelle', session, { bio: 'Back again' })
  await service.close()
  // Both files are ruined while the service is stopped: half a list of refresh tokens and an empty
  // signing key. The old session can't be relied on after that, so the test signs in again.
  writeFileSync(join(dataFolder, 'refresh-tokens.json'), '[{"half')
  writeFileSync(join(dataFolder, 'signing-key.pem'), '')
  await start()
  session = await as('mirelle')
  expect(await (await call('GET /api/users/authorized', session)).json()).toMatchObject({ bio: 'Back again' })
  const aside = readdirSync(dataFolder).find((name) => name.startsWith('refresh-tokens.json.damaged-'))
  // The damaged content must be kept unchanged under its new name, not dropped.
  expect(readFileSync(join(dataFolder, aside ?? ''), 'utf8')).toBe('[{"half')
})

test('records of another version are kept, and those that it has set aside come back', async () => {
  const bioNow = async () => (await call('GET /api/users/authorized', await as('mirelle'))).json()
  await call('PATCH /api/users/player-mirelle', await as('mirelle'), { bio: 'From before' })
  await service.close()
  // Pretends that the folder was last written under version 3. The records must still be read
  // after the start.
  writeFileSync(join(dataFolder, 'records-version'), '3')
  await start()
  expect(await bioNow()).toMatchObject({ bio: 'From before' })
  await service.close()

  // The service has written its own version at the start, and the folder is named after it. Moving
  // the players there and writing 3 again imitates a folder whose records were set aside, which
  // the next start has to bring back.
  const aside = join(dataFolder, `records-${readFileSync(join(dataFolder, 'records-version'), 'utf8')}`)
  mkdirSync(aside)
  renameSync(join(dataFolder, 'players.json'), join(aside, 'players.json'))
  writeFileSync(join(dataFolder, 'records-version'), '3')
  await start()
  expect(await bioNow()).toMatchObject({ bio: 'From before' })
})

test('a favourite game and shown achievements stay that were chosen in an earlier version', async () => {
  await service.close()
  const players = join(dataFolder, 'players.json')
  const rows = JSON.parse(readFileSync(players, 'utf8')) as object[]
  // The game is written as a bare name, and the profile must later show it as a full game entry.
  writeFileSync(players, JSON.stringify(rows.map((row) => ({ ...row, favoriteGame: 'Saltmere' }))))
  const earned = { userId: 'player-mirelle', earnedAt: '2026-12-30T19:00:00.000Z' }
  const achievements = [
    { ...earned, code: 'FIRST_CLIP', showcased: true },
    { ...earned, code: 'TAKE_A_TOUR', showcased: false },
  ]
  writeFileSync(join(dataFolder, 'achievements.json'), JSON.stringify(achievements))
  await start()

  const mirelle = await as('mirelle')
  const profile = await call('GET /api/users/by-displayname/mirelle/profile', mirelle)
  expect(await profile.json()).toMatchObject({ favoriteGame: { externalGame: { name: 'Saltmere' } } })
  const shown = async () => (await call('GET /api/users/player-mirelle/achievements/showcased', mirelle)).json()
  expect(await shown()).toMatchObject([{ achievementCode: 'FIRST_CLIP' }])
  // The new choice replaces the earlier one instead of joining it, so FIRST_CLIP is no longer
  // shown.
  await call('PATCH /api/users/player-mirelle/achievements/showcase', mirelle, { achievementIds: ['TAKE_A_TOUR'] })
  expect(await shown()).toMatchObject([{ achievementCode: 'TAKE_A_TOUR' }])
})

test('a test can make a route fail, or cut off its answer', async () => {
  const route = 'GET /api/config/features'
  await call('POST /__test/disturb', undefined, { route, status: 503, times: 2 })
  // Disturbances of one route are used up in the order given: two answers with 503, then one that
  // is cut off, and after that the route works normally.
  await call('POST /__test/disturb', undefined, { route, cutOff: true })
  const ask = async () => (await call(route)).json()
  expect([(await call(route)).status, (await call(route)).status]).toEqual([503, 503])
  await expect(ask()).rejects.toThrow('terminated')
  expect(await ask()).toHaveProperty('pathlume')
  // Two plain calls and two through ask make four. The requests to the control routes aren't
  // counted.
  expect(await (await call('GET /__test/requests')).json()).toHaveLength(4)
})

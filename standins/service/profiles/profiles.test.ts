/*
 * Starts one test service and checks over HTTP what owners, other players and strangers get from
 * profiles, links, themes and linked accounts. Before each test the service is reset and Mirelle
 * and Brandt sign in again, so the tests share no stored data. They do share the clock: the
 * service gets its time from `now`, and the offset that some tests add to it is not taken back
 * afterwards. Most checks change something with one session and then read the profile with
 * another, as the answer depends on the viewer.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { PIXEL } from '../media/pixel.ts'
import type { Player } from '../people/records.ts'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

interface Line {
  linkId: string
  linkName: string
  headerId: string | null
  featured: boolean
  integration: string | null
}
/**
 * Names the fields that the tests read directly. The index signature admits the rest, which the
 * tests check with matchers such as `toHaveProperty`.
 */
interface Profile {
  displayName: string
  bio: string
  links: Line[]
  linkHeaders: { linkHeaderId: string; name: string; position: number }[]
  integrationData?: Record<string, object>
  [field: string]: unknown
}

let mirelle: Session
let brandt: Session
/**
 * Added to the real time. It only grows, so later tests run at a later time than earlier ones, but
 * never at an earlier one.
 */
let passedMs = 0

/**
 * The service calls this whenever it needs the time, so raising `passedMs` takes effect at once,
 * without restarting the service or waiting.
 */
const now = () => Date.now() + passedMs

const service = runTestService({ now })
const { ask, statusOf } = service

// The reset has to come before the sign-ins, so that both sessions belong to the fresh data. Tests
// that need other players sign them in themselves.
beforeEach(async () => {
  await service.call('POST /__test/reset')
  mirelle = await service.as('mirelle')
  brandt = await service.as('brandt')
})

/**
 * Without a viewer, the request is sent with no session, as by a stranger. The name is encoded
 * because it is part of the path: "50%OFF" has to be sent as "50%25OFF".
 */
const profileOf = (name: string, viewer?: Session) =>
  ask<Profile>(`GET /api/users/by-displayname/${encodeURIComponent(name)}/profile`, viewer)

/** Sent with a request key, as by a client that repeats a call whose answer was lost. */
async function addLink(linkName: string, key: string, more: object = {}) {
  // Calls `fetch` itself because it needs a header of its own, and the status together with the
  // body. A refusal can thus be examined like a success, which the test of the limit relies on.
  const response = await fetch(`${service.url}/api/links/player-brandt/user-links`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${brandt.access_token}`,
      'Idempotency-Key': key,
    },
    body: JSON.stringify({ linkName, linkAddress: `https://${linkName}.example`, ...more }),
  })
  // Partial, because the body of a refusal has none of a link's fields.
  return { status: response.status, ...((await response.json()) as Partial<Line>) }
}

/**
 * The whole object is the body for a saved theme, and its inner `theme` is the body for a change
 * of the profile's own theme.
 */
const theme = { name: 'Mine', theme: { contentCardAccentColor: '#FF0000' } }
// Mirelle sends each of these with Brandt's id in the path. The bodies are filled in so that the
// answer is about who asks, and not about a body that is missing.
test.each([
  ['PATCH /api/users/player-brandt/tag', { label: 'Me' }],
  ['DELETE /api/users/player-brandt/banner'],
  ['PATCH /api/users/player-brandt/profile/theme', theme.theme],
  ['GET /api/users/player-brandt/profile/saved-themes'],
  ['POST /api/users/player-brandt/profile/saved-themes', theme],
  ['PATCH /api/users/player-brandt/profile/widget-layout', []],
  ['POST /api/links/player-brandt/user-links', { linkName: 'a', linkAddress: 'b' }],
  ['DELETE /api/links/player-brandt/user-links/player-brandt-link-1'],
  ['PATCH /api/links/player-brandt/user-links/order', { groups: [] }],
  ['GET /api/users/player-brandt/integrations/xbox/profile-data'],
  ['PATCH /api/users/player-brandt/integrations/xbox/profile-data', { showProfile: false }],
  ['DELETE /api/users/player-brandt/integrations/xbox'],
])('%s is only for Brandt', async (route, body?: unknown) => {
  expect(await statusOf(route, mirelle, body)).toBe(403)
})

// The labels have at most 8 characters, so their length is no reason for a refusal: "ADMIN ✓" has
// 7. The Cyrillic one looks like STAFF, and the one after it is displayed as STAFF, since its
// first character turns the direction of the text. Kestrel may wear what Brandt may not.
test.each([
  ['brandt', 'Support', 200], // a role in many games
  ['brandt', 'ADMIN ✓', 400],
  ['brandt', '\u0405T\u0410FF', 400], // with Cyrillic letters
  ['brandt', '\u202EFFATS', 400], // in reversed order
  ['kestrel', 'ADMIN', 200],
])('%s requests the tag "%s": %i', async (name, label, status) => {
  expect(await statusOf(`PATCH /api/users/player-${name}/tag`, await service.as(name), { label })).toBe(status)
})

// Goes from the strictest setting to looser ones. First the account is private with nothing
// shared, then the shared profile is made public, and each time a stranger reads it again.
test("strangers only see those parts of a private player's profile that the player allows", async () => {
  const { links } = await profileOf('okto_9')
  const okto = await service.as('okto9')
  const change = (fields: object) => ask('PATCH /api/users/player-okto9', okto, fields)
  const [first, second] = links
  // Sends the whole link back with one field changed. With the first link kept off the shared
  // profile, the second one should lead the list there.
  await ask(`PATCH /api/links/player-okto9/user-links/${first?.linkId}`, okto, {
    ...first,
    showOnShared: false,
  })

  // A stranger now gets empty values for the bio and the links, while `integrationData` is
  // undefined in the service and therefore absent from the JSON.
  await change({ privateAccount: true })
  expect(await profileOf('okto_9')).toMatchObject({ profileRestricted: true, bio: '', links: [] })
  expect(await profileOf('okto_9')).not.toHaveProperty('integrationData')
  expect(await ask('GET /api/users/player-okto9/achievements/showcased')).toEqual([])
  const followers = 'GET /api/follows/users/player-okto9/followers'
  const sefa = await service.as('sefa')
  expect([await statusOf(followers), await statusOf(followers, sefa)], 'Sefa follows okto_9').toEqual([403, 200])
  // Following was enough for Sefa until now. This setting asks for friendship, so the same request
  // by the same player changes from 200 to 403.
  await change({ connectionPrivacy: 'CONNECTIONS_ONLY' })
  expect(await statusOf(followers, sefa), 'Sefa is not a friend').toBe(403)

  await change({ sharedProfilePublic: true, hideFollowerCount: true })
  const shared = await profileOf('okto_9')
  expect(shared).toMatchObject({ profileRestricted: true, sharedProfileVisible: true, followerCount: null })
  expect(shared.links[0]?.linkId).toBe(second?.linkId)
  // The service sets the other platforms to undefined, which JSON leaves out, so just the shared
  // ones remain as keys.
  expect(Object.keys(shared.integrationData ?? {}).toSorted()).toEqual(['discord', 'twitch', 'youtube'])
})

// Compares the same profile as its owner and as a visitor get it, after one link and one account's
// box have been hidden.
test('hidden parts of a profile are only visible to its owner', async () => {
  const shown = await profileOf('Brandt', mirelle)
  // Both flags have to be false, since visitors still get a link that has either of them set.
  const hidden = { ...shown.links[0], showOnProfile: false, showOnShared: false }
  await ask(`PATCH /api/links/player-brandt/user-links/${shown.links[0]?.linkId}`, brandt, hidden)
  await ask('PATCH /api/users/player-brandt/integrations/xbox/profile-data', brandt, { showProfile: false })
  const [own, visited] = [await profileOf('Brandt', brandt), await profileOf('Brandt', mirelle)]
  expect([own.links.length, visited.links.length]).toEqual([shown.links.length, shown.links.length - 1])
  // The owner keeps the hidden box's profile, to be able to show it again, but its content in
  // `integrationData` is gone for both.
  expect([own, visited].map((profile) => 'xboxProfile' in profile)).toEqual([true, false])
  expect([own, visited].map(({ integrationData }) => 'xbox' in (integrationData ?? {}))).toEqual([false, false])
  expect(visited).not.toHaveProperty('email')
})

test('after a change of name, the profile and its short address have new addresses', async () => {
  // Names are compared without regard to case, so MIRELLE is taken by mirelle and gives a
  // conflict. The name admin is refused as invalid, although it isn't reported as taken.
  expect(await statusOf('PATCH /api/users/player-brandt', brandt, { displayName: 'MIRELLE' })).toBe(409)
  expect(await statusOf('PATCH /api/users/player-brandt', brandt, { displayName: 'admin' })).toBe(400)
  // The percent sign shows whether addresses are encoded properly. Pronouns are set and then
  // cleared with null, which must not undo the new name.
  await ask('PATCH /api/users/player-brandt', brandt, { displayName: '50%off', pronouns: 'HE_HIM' })
  await ask('PATCH /api/users/player-brandt', brandt, { pronouns: null })
  expect(await profileOf('50%OFF', mirelle)).toMatchObject({ displayName: '50%off', pronouns: null })
  expect(await statusOf('GET /api/users/by-displayname/Brandt/profile', mirelle)).toBe(404)
  // The redirect isn't followed, so that its `location` can be read. The name has to be encoded
  // there as well.
  const short = await fetch(`${service.url}/50%25off`, { headers: { accept: 'text/html' }, redirect: 'manual' })
  expect(short.headers.get('location')).toBe('/profile/50%25off?view=shared')
})

// Creates two links, moves them below a new header in reverse order, and then removes that header
// again.
test('links keep their order, their headers, and a single featured one', async () => {
  const [one, two] = [await addLink('one', 'key-1'), await addLink('two', 'key-2')]
  const { linkHeaderId } = await ask<{ linkHeaderId: string }>('POST /api/links/player-brandt/link-headers', brandt, {
    name: 'New',
  })
  // Names just the two new links. Brandt's older ones are left out, and the test expects these two
  // at the front nevertheless.
  const groups = [
    { headerId: linkHeaderId, linkIds: [two.linkId, one.linkId] },
    { headerId: null, linkIds: [] },
  ]
  await ask('PATCH /api/links/player-brandt/user-links/order', brandt, { groups })
  await ask(`POST /api/links/player-brandt/user-links/${one.linkId}/featured`, brandt)
  const sorted = await profileOf('Brandt')
  expect(sorted.links.slice(0, 2)).toMatchObject([
    { linkName: 'two', headerId: linkHeaderId, featured: false },
    { linkName: 'one', headerId: linkHeaderId, featured: true },
  ])
  // Counts over all links and not just the first two, so that an older link that stayed featured
  // would be noticed.
  expect(sorted.links.filter(({ featured }) => featured)).toHaveLength(1)
  expect(sorted.linkHeaders[0]).toMatchObject({ name: 'New', position: 0 })

  // Deleting a header keeps its links. They lose their `headerId` but not their place, so "two" is
  // still the first.
  await ask(`DELETE /api/links/player-brandt/link-headers/${linkHeaderId}`, brandt)
  expect((await profileOf('Brandt')).links[0]).toMatchObject({ linkName: 'two', headerId: null })
})

test('a link whose answer was lost is only created once, and there can be at most 25', async () => {
  // The same key twice stands for one call and its repetition, so both answers must carry the same
  // link.
  const [first, again] = [await addLink('one', 'key-1'), await addLink('one', 'key-1')]
  expect(again.linkId).toBe(first.linkId)
  const statuses: number[] = []
  // Sent one after another with different keys, so the refused ones are the last. Of these 23, 21
  // fit: with the one link from above and the three that Brandt starts with, that makes 25.
  for (let index = 0; index < 23; index++) statuses.push((await addLink(`link${index}`, `more-${index}`)).status)
  expect(statuses.filter((status) => status === 201)).toHaveLength(21)
  expect(statuses.slice(-2)).toEqual([409, 409])
})

test('linking an account adds its link and its box, and unlinking removes them', async () => {
  const address = await ask<{ redirectUrl: string }>(
    'GET /api/users/player-mirelle/integrations/discord/connect',
    mirelle,
  )
  // Opening this address completes the linking. The redirect that may follow isn't needed here.
  await fetch(address.redirectUrl, { redirect: 'manual' })
  const linked = await profileOf('mirelle')
  expect(linked.links.map(({ integration }) => integration)).toContain('DISCORD')
  expect(linked.integrationData).toHaveProperty('discord')

  const left = await ask<Profile>('DELETE /api/users/player-mirelle/integrations/discord', mirelle)
  expect(left).toMatchObject({ displayName: 'mirelle' })
  // Links that belong to no account have null as their integration. These two and the one for
  // Twitch must outlast the unlinking of Discord.
  expect(left.links.map(({ integration }) => integration)).toEqual(['TWITCH', null, null])
  expect(left).not.toHaveProperty('discordProfile')

  // Hiding the channel link takes the link for Twitch off the list without unlinking the account,
  // so two of the three remain.
  await ask('PATCH /api/users/player-mirelle/integrations/twitch/profile-data', mirelle, { showChannelLink: false })
  expect((await profileOf('mirelle')).links).toHaveLength(2)
})

test('a theme only accepts valid colours, which can be removed again', async () => {
  const path = '/api/users/player-mirelle/profile/theme'
  // No theme has been set yet, which is answered with 204 and no body, rather than with an error.
  expect(await statusOf(`GET ${path}`)).toBe(204)
  expect(await statusOf(`PATCH ${path}`, mirelle, { contentCardAccentColor: 'url(https://spy.example)' })).toBe(400)
  // A function, so that each check reads the achievements as they are at that moment.
  const earned = async () =>
    (await ask<{ achievementCode: string }[]>('GET /api/users/player-mirelle/achievements')).map(
      ({ achievementCode }) => achievementCode,
    )
  await ask(`PATCH ${path}`, mirelle, { gridStyle: 'UNIFORM' })
  expect(await earned(), 'boxes in another order are no theme').not.toContain('PRO_DESIGNER')
  await ask(`PATCH ${path}`, mirelle, {
    contentCardAccentColor: '#FF0000',
    pageBackgroundGradientColorStart: '#00FF00',
  })
  // Null removes a field, and fields that aren't named keep their values. The accent colour from
  // the call before must therefore still be there.
  await ask(`PATCH ${path}`, mirelle, { gridStyle: 'RAIL', pageBackgroundGradientColorStart: null })
  const kept = await ask(`GET ${path}`)
  expect(kept).toMatchObject({ contentCardAccentColor: '#FF0000', gridStyle: 'RAIL' })
  expect(kept).not.toHaveProperty('pageBackgroundGradientColorStart')
  expect(await earned()).toContain('PRO_DESIGNER')
})

test('themes can be made from files and from words, at most twenty', async () => {
  const saved = '/api/users/player-mirelle/profile/saved-themes'
  // Has one valid colour, one value that isn't a colour and one unknown field. The import keeps
  // the first and reports the other two instead of refusing the file.
  const yaml = 'name: Spark\ntheme:\n  contentCardAccentColor: "#FF8800"\n  tabBackground: url(x)\n  secret: 1\n'
  expect(await ask(`POST ${saved}/import`, mirelle, { yaml })).toMatchObject({
    theme: { name: 'Spark', theme: { contentCardAccentColor: '#FF8800' } },
    droppedFields: ['tabBackground', 'secret'],
  })
  // In turn: YAML that doesn't parse, a theme with no known field, a key that occurs twice, and a
  // file that is too long. The added # signs form a YAML comment, so in the last one only the
  // length is wrong.
  for (const wrong of ['a: [1', 'theme: { secret: 1 }', `${yaml}name: Twice`, yaml + '#'.repeat(10_000)])
    expect(await statusOf(`POST ${saved}/import`, mirelle, { yaml: wrong })).toBe(400)
  // The successful import above counts as the first theme, so 19 more make 20 and the next one is
  // refused.
  for (let index = 0; index < 19; index++) await ask(`POST ${saved}`, mirelle, theme)
  expect(await statusOf(`POST ${saved}`, mirelle, theme)).toBe(409)

  const generate = 'POST /api/users/player-mirelle/profile/theme/generate'
  expect(await ask(generate, mirelle, { notes: 'pixel hacker', colorMode: 'DARK' })).toMatchObject({
    customFont: 'Silkscreen',
  })
  // Comes too soon after the theme generated above. Moving the clock on by 121 seconds lifts the
  // refusal without a real wait.
  expect(await statusOf(generate, mirelle, {})).toBe(429)
  passedMs += 121_000
  expect(await statusOf(generate, mirelle, { externalGameId: 'game-5', colorMode: 'LIGHT' })).toBe(200)
})

test('Steam’s items take a while to load, and each can only be shown once', async () => {
  const tamsin = await service.as('tamsin')
  const showcase = '/api/users/player-tamsin/integrations/steam/showcase'
  const inventory = `${showcase}/available/inventory/753`
  // Only starts the loading. The state is asked for separately and depends on the service's clock,
  // so six added seconds are enough to complete it.
  await ask(`POST ${inventory}/fetch`, tamsin)
  expect(await ask(`GET ${inventory}/status`, tamsin)).toMatchObject({ state: 'IN_PROGRESS' })
  passedMs += 6000
  expect(await ask(`GET ${inventory}/status`, tamsin)).toMatchObject({ state: 'COMPLETED' })
  const [item] = await ask<{ inventoryItemId: string }[]>(`GET ${inventory}`, tamsin)
  // Adds the same item twice. Both calls succeed, yet the profile must list it once.
  for (let times = 0; times < 2; times++) await ask(`POST ${showcase}`, tamsin, { dataType: 'INVENTORY_ITEM', ...item })
  expect((await profileOf('Tamsin')).integrationData?.['steam']).toMatchObject({ inventoryItems: [item] })
})

/**
 * Sends the same bytes whatever the type, so just the declared type differs between calls. No
 * `Content-Type` is set here, because `fetch` has to write it with the boundary of the form.
 */
async function sendPicture(type: string) {
  const body = new FormData()
  body.append('file', new File([PIXEL], 'a', { type }))
  const headers = { Authorization: `Bearer ${mirelle.access_token}` }
  return fetch(`${service.url}/api/users/player-mirelle/profile-picture`, { method: 'PATCH', headers, body })
}

test('a profile picture must be a picture, and its old file is deleted', async () => {
  expect([(await sendPicture('image/svg+xml')).status, (await sendPicture('video/mp4')).status]).toEqual([415, 415])
  const first = (await (await sendPicture('image/gif')).json()) as { profilePictureLink: string }
  expect((await fetch(first.profilePictureLink)).status).toBe(200)
  // The second upload gets a file of its own, so the first address must stop working.
  await sendPicture('image/gif')
  expect((await fetch(first.profilePictureLink)).status).toBe(404)

  // What a service finds that starts after a crash at this moment.
  const players: Player[] = JSON.parse(readFileSync(join(service.dataFolder, 'players.json'), 'utf8'))
  const stored = players.find(({ userId }) => userId === 'player-mirelle')?.picture ?? ''
  expect(existsSync(join(service.dataFolder, 'files', stored))).toBe(true)
})

/*
 * Tests accounts over HTTP against a running test service: creating profiles, deletion,
 * invitations, followers of a private player and claims to games. Each test signs players in,
 * changes data through the routes and then reads the result back through other routes.
 */
import { beforeEach, expect, test } from 'vitest'
import { signInAs, type Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

const service = runTestService()
const { as, call, statusOf } = service

// One test deletes an account that later ones sign in to, so none may start from what another
// left.
beforeEach(() => call('POST /__test/reset'))

const read = async <Body>(...request: Parameters<typeof call>) => (await (await call(...request)).json()) as Body

interface Page {
  content: { userId: string; requestId: string }[]
  page: { totalElements: number }
}
/**
 * The number in the player's own profile, to compare with the total of the list that listed reads.
 */
const followerCount = async (session: Session) =>
  (await read<{ followerCount: number }>('GET /api/users/authorized', session)).followerCount
/**
 * One row per page is enough, because the total comes from the page data and not from the rows.
 */
const listed = async (userId: string, session: Session) =>
  (await read<Page>(`GET /api/follows/users/${userId}/followers?size=1`, session)).page.totalElements

// The honest Cyrillic name must get 201, so a rule that turned down every Cyrillic letter would
// fail here.
test.each([
  [{ displayName: 'Mirelle' }, 409],
  [{ displayName: 'mir\u0435lle' }, 409], // with a Cyrillic letter
  [{ displayName: 'mireIle' }, 409], // with a capital i
  [{ displayName: 'mire\u04CFle' }, 409], // with a Cyrillic letter in the shape of a small L
  [{ displayName: 'mirel\uA8CEe' }, 409], // with a stroke of another script
  [{ displayName: '\u039CIRELLE' }, 409], // in capitals, with a Greek one
  [{ displayName: '\uFF2Doderator' }, 400], // in full width
  [{ displayName: '\u0410DM1N' }, 409], // with a Cyrillic letter and a digit
  [{ displayName: 'ADMlN' }, 409], // with a small L
  [{ displayName: '\u039Aestova' }, 409], // with a Greek capital
  [{ displayName: 'K\u039ESTOV\u039B' }, 409], // with Greek letters in place of E and A
  [{ displayName: '\u043Aestova' }, 409], // with a small Cyrillic letter in the shape of a capital
  [{ displayName: '\u{1F17C}\u{1F17E}\u{1F173}' }, 409], // in white letters on black squares
  [{ displayName: '\u041C\u043E\u0434\u0435\u0441\u0442' }, 201], // an honest Cyrillic name
  [{ displayName: 'settings' }, 400],
  [{ birthDate: `${new Date().getFullYear() - 12}-01-01` }, 400],
  [{ birthDate: '1850-01-01' }, 400],
  [{ birthDate: '2000-02-30' }, 400],
  [{ pronouns: 'THEY_THEM', bio: 'New here' }, 201],
])('creating the profile %o answers %i', async (changes, status) => {
  const newcomer = await signInAs(service.url, 'new-without-email')
  // The changes come last and replace valid defaults, so only the fields in the row can cause a
  // refusal.
  const profile = { displayName: 'Marrow', birthDate: '2001-02-03', ...changes }
  expect(await statusOf('POST /api/users', newcomer, profile)).toBe(status)
})

test('who has deleted their account can still learn that it is gone, and do nothing else', async () => {
  const sefa = await as('sefa')
  await call('DELETE /api/users/player-sefa', sefa)
  const profile = { displayName: 'Sefa2', birthDate: '2001-02-03' }
  // The session from before the deletion is used again: 404 says that the player is gone, while
  // 401 stops even a new profile with the same login.
  expect([
    await statusOf('GET /api/users/authorized', sefa),
    await statusOf('GET /api/feed', sefa),
    await statusOf('POST /api/users', sefa, profile),
  ]).toEqual([404, 401, 401])
})

test('a newcomer counts once for the player who invited them, and players who had an account never do', async () => {
  const [mirelle, sefa] = [await as('mirelle'), await as('sefa')]
  const count = async () => (await read<{ signupCount: number }>('GET /api/signup-codes/mine', mirelle)).signupCount
  // Compared with a count taken first, so the number in the sample data doesn't matter.
  const before = await count()
  const newcomer = await signInAs(service.url, 'new')
  await call('POST /api/users', newcomer, { displayName: 'Marrow', birthDate: '2001-02-03' })
  // This player had an account already, so the call must not raise the count.
  await call('POST /api/signup-codes/attribute', sefa, { code: 'MIRELLE' })
  // The newcomer names the same inviter twice, by display name and then by code, and the two
  // together may add only 1.
  await call('POST /api/signup-codes/attribute', newcomer, { referredByDisplayName: 'mirelle' })
  await call('POST /api/signup-codes/attribute', newcomer, { code: 'MIRELLE' })
  expect([await count(), await statusOf('GET /api/signup-codes/mine', sefa)]).toEqual([before + 1, 204])
})

test('a follower of a private player counts once accepted, and all count when the player goes public', async () => {
  const [quietmoth, sefa] = [await as('quietmoth'), await as('sefa')]
  // The account is private, so this leaves an open request and not a follow.
  await call('POST /api/follows/player-quietmoth', sefa)
  const requests = () => read<Page>('GET /api/connections/requests/incoming?size=100', quietmoth)
  const { content: waiting } = await requests()
  // With nobody waiting, the last check would pass even if going public accepted no one.
  expect(waiting.length).toBeGreaterThan(50)

  const before = await followerCount(quietmoth)
  const request = waiting.find(({ userId }) => userId === 'player-sefa')
  await call(`POST /api/connections/requests/${request?.requestId}/accept`, quietmoth)
  expect(await followerCount(quietmoth)).toBe(before + 1)

  await call('PATCH /api/users/player-quietmoth', quietmoth, { privateAccount: false })
  expect((await requests()).content).toEqual([])
  // Both numbers were read before the single accept, so that request is part of the sum. With 10
  // followers and 60 waiting, the count goes to 11 and then to 70.
  expect([await followerCount(quietmoth), await listed('player-quietmoth', quietmoth)]).toEqual(
    Array(2).fill(before + waiting.length),
  )
})

/**
 * Claims are decided through a test route and without a session, since the player who claims has
 * no say in it.
 */
const decide = (claimId: string, status: string) => call(`POST /__test/game-claims/${claimId}`, undefined, { status })
const verified = () => read<object[]>('GET /api/users/player-mirelle/verified-games')

test('a game can be claimed only once unless the claim is rejected, and an approved claim shows', async () => {
  const mirelle = await as('mirelle')
  const claim = (externalGameId: string, proofUrl = 'https://studio.example/games') =>
    call('POST /api/game-claims', mirelle, { externalGameId, proofUrl })

  const { claimId } = (await (await claim('game-1')).json()) as { claimId: string }
  // The bad address comes with a game that nobody has claimed in this test, so the 400 can't be
  // due to an earlier claim.
  expect([(await claim('game-1')).status, (await claim('game-2', 'ftp://studio.example')).status]).toEqual([409, 400])
  await decide(claimId, 'REJECTED')
  // The rejection frees the game, but the new claim is still undecided and so must not show yet.
  const second = (await (await claim('game-1')).json()) as { claimId: string }
  expect(await verified()).toEqual([])
  await decide(second.claimId, 'APPROVED')
  expect(await verified()).toMatchObject([{ game: { externalGameId: 'game-1' } }])
})

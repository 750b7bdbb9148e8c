/*
 * Tests activities through the HTTP interface of a running test service: who may do what,
 * applications and queues, archiving, tournaments, addresses and limits. Each test starts from the
 * same sample activities, because the service is reset and three players sign in before it. Tests
 * that need time to pass move a shared offset that the service adds to its clock. Helpers read
 * entries, brackets and live events as a particular player sees them.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'
import { sampleActivityId } from './samples.ts'

const DAY_MS = 24 * 3_600_000
/** Hosted by Mirelle: full, with three applications. */
const CREW = sampleActivityId(7)
/** Hosted by Pipsqueak, with Mirelle and Juno in a semi-final. */
const CUP = sampleActivityId(3)
/** Hosted by Mirelle: full, with two players in the queue. */
const FLASKS = sampleActivityId(8)
/** Hosted by Mirelle, without an end. */
const HARBOUR = sampleActivityId(9)

let mirelle: Session
let brandt: Session
let juno: Session
/**
 * Added to the real time. The service's clock reads it on each call, so setting it moves the time
 * at once.
 */
let passedMs = 0

const service = runTestService({ now: () => Date.now() + passedMs })
const { as, ask, statusOf } = service

beforeEach(async () => {
  // Put back before the reset and the sign-ins, so a test that moved the clock doesn't affect the
  // next one.
  passedMs = 0
  await ask('POST /__test/reset')
  ;[mirelle, brandt, juno] = await Promise.all([as('mirelle'), as('brandt'), as('junoexe')])
})

interface Entry {
  id: string
  status: string
  user: { displayName: string }
}
/**
 * Asks as Mirelle, since the member list is only for the host. Gives undefined if nobody has that
 * name.
 */
const entryOf = async (name: string) =>
  (await ask<Entry[]>(`GET /api/activities/${CREW}/members`, mirelle)).find(({ user }) => user.displayName === name)

test('only the host can change an activity, and only members see how to join in', async () => {
  const applicant = await entryOf('juno_exe')
  const member = `PATCH /api/activities/${CREW}/members/${applicant?.id}`
  // Juno hosts none of these. The first five belong to Mirelle's activity, where Juno has only
  // applied, and the last to Pipsqueak's tournament.
  const foreign = [
    [`GET /api/activities/${CREW}/members`, undefined],
    [member, { status: 'JOINED' }],
    [`PATCH /api/activities/${CREW}`, { title: 'Mine' }],
    [`PATCH /api/activities/${CREW}/status`, { status: 'ARCHIVED' }],
    [`DELETE /api/activities/${CREW}`, undefined],
    [`PATCH /api/activities/${CUP}/bracket/reset`, {}],
  ] as const
  // The route is compared along with the status, so a failure shows which one it was.
  for (const [route, body] of foreign) expect([route, await statusOf(route, juno, body)]).toEqual([route, 403])
  // Without a session the answer is 401, not 403.
  expect(await statusOf(member, undefined, { status: 'JOINED' })).toBe(401)

  const wayIn = async (player?: Session) =>
    (await ask<{ joinInstructionValue: string | null }>(`GET /api/activities/${CREW}`, player)).joinInstructionValue
  // A visitor and an applicant see nothing, and the host sees the instruction.
  expect([await wayIn(), await wayIn(juno), await wayIn(mirelle)]).toEqual([
    null,
    null,
    'https://discord.gg/drownedbell',
  ])
})

test('a player accepted into a full activity is queued, gets the next spot, and is notified both times', async () => {
  const applicant = await entryOf('juno_exe')
  const letIn = () =>
    ask<Entry>(`PATCH /api/activities/${CREW}/members/${applicant?.id}`, mirelle, { status: 'JOINED' })
  // Accepting the same applicant twice while the activity is full gives the same answer. The queue
  // count of 1 below shows that the second time added no entry.
  expect([(await letIn()).status, (await letIn()).status]).toEqual(['QUEUED', 'QUEUED'])
  const seen = () => ask(`GET /api/activities/${CREW}`, juno)
  expect(await seen()).toMatchObject({ viewerStatus: 'QUEUED', viewerQueuePosition: 1, queuedCount: 1 })

  const halvard = await entryOf('halvard')
  // Frees a spot, so that accepting Juno once more leads to JOINED.
  await ask(`DELETE /api/activities/${CREW}/members/${halvard?.id}`, mirelle)
  expect((await letIn()).status).toBe('JOINED')
  expect(await seen()).toMatchObject({ viewerStatus: 'JOINED', joinInstructionValue: expect.any(String) })
  // A player whom the host has removed can't simply come back.
  expect(await statusOf(`POST /api/activities/${CREW}/join`, await as('halvard'), {})).toBe(403)

  const { items } = await ask<{ items: { type: string }[] }>('GET /api/notifications', juno)
  // The newest comes first, so the promotion is ahead of the acceptance. Being next to each other,
  // they also show that the repeated acceptance sent nothing in between.
  expect(items.slice(0, 2).map(({ type }) => type)).toEqual([
    'ACTIVITY_QUEUE_PROMOTED',
    'ACTIVITY_APPLICATION_ACCEPTED',
  ])
})

test('players see why they can’t join again: declined, removed, or replaced', async () => {
  const members = `/api/activities/${CREW}/members`
  await ask(`PATCH ${members}/${(await entryOf('juno_exe'))?.id}`, mirelle, { status: 'REJECTED' })
  await ask(`DELETE ${members}/${(await entryOf('halvard'))?.id}`, mirelle)
  const entries = await ask<Entry[]>(`GET /api/activities/${FLASKS}/members`, mirelle)
  const queued = entries.find(({ status }) => status === 'QUEUED')
  const displacedMemberId = entries.find(({ user }) => user.displayName === 'Sefa')?.id
  // Puts the queued player in Sefa's spot, which leaves Sefa with a reason of their own, different
  // from being removed.
  await ask(`PATCH /api/activities/${FLASKS}/members/${queued?.id}/swap`, mirelle, { displacedMemberId })

  const seen = async (id: string, player: Session) =>
    (await ask<{ viewerRejection: string }>(`GET /api/activities/${id}`, player)).viewerRejection
  expect([await seen(CREW, juno), await seen(CREW, await as('halvard')), await seen(FLASKS, await as('sefa'))]).toEqual(
    ['DECLINED', 'REMOVED', 'REPLACED'],
  )
})

/** The event that a player's open page gets when `deed` changes an activity. */
async function nextChange(player: Session, deed: () => Promise<unknown>) {
  // The stream must be open before the deed, or the event could pass before anyone listens.
  const { body } = await service.call('GET /api/notifications/events', player)
  await deed()
  let heard = ''
  // The text arrives in parts that can end anywhere, even within the event's name, so the search
  // covers everything heard so far. If the stream ends early, the loop ends too, and the caller's
  // check fails on what is missing.
  for await (const part of body?.pipeThrough(new TextDecoderStream()) ?? []) {
    heard += part
    if (heard.includes('ACTIVITY_ROSTER_CHANGED')) break
  }
  return heard
}

// The two players cover both cases: one has joined and the other waits in the queue.
test.each(['brandt', 'sefa'])('%s, who has joined or is queued, is told when the activity closes', async (name) => {
  const close = () => ask(`PATCH /api/activities/${FLASKS}/status`, mirelle, { status: 'CLOSED' })
  expect(await nextChange(await as(name), close)).toContain(FLASKS)
})

test('the host is told of a free spot, and a new player joins the end of the queue', async () => {
  const sefa = await as('sefa')
  const leave = () => ask(`DELETE /api/activities/${FLASKS}/membership`, sefa)
  // The host is the one listening while Sefa leaves.
  expect(await nextChange(mirelle, leave)).toContain(FLASKS)

  expect(await ask(`POST /api/activities/${FLASKS}/join`, juno, {})).toMatchObject({ status: 'QUEUED' })
  // Two players were waiting already, so third place shows that the free spot wasn't given to the
  // queue by itself, and that Juno couldn't pass those who wait.
  expect(await ask(`GET /api/activities/${FLASKS}`, juno)).toMatchObject({ joinedCount: 3, viewerQueuePosition: 3 })
  // Without a queue the free spot is open to whoever comes next, so Halvard joins directly
  // although others were waiting.
  await ask(`PATCH /api/activities/${FLASKS}`, mirelle, { queueEnabled: false })
  expect(await ask(`POST /api/activities/${FLASKS}/join`, await as('halvard'), {})).toMatchObject({ status: 'JOINED' })
})

test('an application must answer every question, and is only stored once', async () => {
  const route = `POST /api/activities/${CREW}/join`
  const { questions } = await ask<{ questions: { id: string }[] }>(`GET /api/activities/${CREW}`, brandt)
  const answers = questions.map(({ id }) => ({ questionId: id, answer: 'Row' }))
  // Leaves out the answer to the first question.
  expect(await statusOf(route, brandt, { answers: answers.slice(1) })).toBe(400)
  // The second request is sent after the first has been answered. It gets the same entry back and
  // no error.
  const [first, second] = [await ask<Entry>(route, brandt, { answers }), await ask<Entry>(route, brandt, { answers })]
  expect([first.status, second.id]).toEqual(['PENDING', first.id])
})

test("an activity is archived when its time is up, and can't be joined then", async () => {
  // Five days and one minute, which is past the end of the sample activity.
  passedMs = 5 * DAY_MS + 60_000
  // The earlier session was made before the clock moved, so Brandt signs in again at the new time.
  brandt = await as('brandt')
  const night = sampleActivityId(1)
  expect(await ask(`GET /api/activities/${night}`, brandt)).toMatchObject({ status: 'ARCHIVED' })
  expect(await statusOf(`POST /api/activities/${night}/join`, brandt, {})).toBe(409)
})

test('when several activities end at the same time, their members are told of each once', async () => {
  passedMs = 60 * DAY_MS
  brandt = await as('brandt')
  await ask('GET /api/activities', brandt)
  const { items } = await ask<{ items: { type: string; metadata: { activityId: string } }[] }>(
    'GET /api/notifications?limit=100',
    brandt,
  )
  const ended = items.filter(({ type }) => type === 'ACTIVITY_ARCHIVED').map(({ metadata }) => metadata.activityId)
  // Makes sure that several have ended, since the next check would also pass with one or none.
  expect(ended.length).toBeGreaterThan(1)
  // A set drops repeated ids, so equal sizes mean that no activity was announced twice.
  expect(new Set(ended).size).toBe(ended.length)
})

/**
 * Just the parts of a bracket that these tests read. A slot is null while nobody is in it, and so
 * is the champion until there is one.
 */
interface Drawn {
  champion: { user: { displayName: string } } | null
  rounds: { matches: { id: string; slotOne: Slot; slotTwo: Slot }[] }[]
}
type Slot = { id: string; hasLeft: boolean; user: { displayName: string } } | null
const bracketOf = (id: string, player?: Session) => ask<Drawn>(`GET /api/activities/${id}/bracket`, player)
/**
 * Returns the response itself, because the tests expect refusals as well as successes. The match
 * and the winner may be undefined, as they are looked up by index.
 */
const decide = (host: Session, id: string, match?: { id: string }, winner?: Slot) =>
  service.call(`PATCH /api/activities/${id}/bracket/matches/${match?.id}`, host, { winnerParticipantId: winner?.id })

test("a tournament that has begun can't be joined, and shows who has left", async () => {
  const host = await as('pipsqueak')
  // Uses `latecomer` before its declaration, which works because the function first runs further
  // down.
  const joined = () => statusOf(`POST /api/activities/${CUP}/join`, latecomer, {})
  const latecomer = await as('okto9')
  await ask(`DELETE /api/activities/${CUP}/membership`, juno)
  // Juno has just left, and still nobody can take the place: what counts is that the tournament
  // has begun.
  expect(await joined()).toBe(409)
  expect(await ask(`GET /api/activities/${CUP}`, latecomer)).toMatchObject({ status: 'OPEN', hasBegun: true })
  // Counted from 0, this is the second match of the second round. Juno's slot stays filled and is
  // marked as left.
  const semifinal = (await bracketOf(CUP)).rounds[1]?.matches[1]
  expect([semifinal?.slotOne?.hasLeft, semifinal?.slotTwo?.hasLeft]).toEqual([false, true])

  // After a reset the tournament no longer counts as begun, so the same request succeeds.
  await ask(`PATCH /api/activities/${CUP}/bracket/reset`, host, {})
  expect(await joined()).toBe(200)
})

test('a tournament can be finished after its time is up, unless its host has archived it', async () => {
  passedMs = 5 * DAY_MS + 60_000
  const host = await as('pipsqueak')
  expect(await ask(`GET /api/activities/${CUP}`, host)).toMatchObject({ status: 'ARCHIVED' })
  // The semi-final has to come first, because its winner fills the second slot of the final.
  for (const [round, place] of [
    [1, 1],
    [2, 0],
  ] as const) {
    // The bracket is read again each time, since the final's second slot changes with the first
    // decision. Choosing the second slot twice makes Juno the champion.
    const match = (await bracketOf(CUP)).rounds[round]?.matches[place]
    expect((await decide(host, CUP, match, match?.slotTwo)).status).toBe(200)
  }
  expect((await bracketOf(CUP)).champion?.user.displayName).toBe('juno_exe')

  mirelle = await as('mirelle')
  // Here the host archives the activity by hand. The status is the same as after the time is up,
  // but a decision is now refused.
  await ask(`PATCH /api/activities/${HARBOUR}/status`, mirelle, { status: 'ARCHIVED' })
  const match = (await bracketOf(HARBOUR)).rounds[0]?.matches[2]
  expect((await decide(mirelle, HARBOUR, match, match?.slotOne)).status).toBe(409)
})

test("an activity's own address must be free, and can't look like an id", async () => {
  const take = (slug: string) => statusOf(`PATCH /api/activities/${CREW}/slug`, mirelle, { slug })
  // In order: an address that is taken, one that looks like an id, one with two letters, one with
  // a capital, and a good one. The requests run together, but the results keep the order of the
  // list, and only the last one changes anything.
  expect(await Promise.all(['horn-tournament', CUP, 'ab', 'Bells', 'bells'].map(take))).toEqual([
    409, 400, 400, 400, 200,
  ])
  expect(await ask('GET /api/activities/slug/bells')).toMatchObject({ id: CREW })
})

/**
 * Calls `fetch` directly to set the key that marks repeated requests. The answer is the new
 * activity, or a text when it is refused.
 */
async function make(key: string) {
  const response = await fetch(`${service.url}/api/activities`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${brandt.access_token}`,
      'Idempotency-Key': key,
    },
    body: JSON.stringify({
      title: 'Rain',
      externalGameId: 'game-1',
      desiredMemberCount: 2,
      privacy: 'PUBLIC',
      joinInstructionType: 'OTHER',
      joinInstructionValue: 'Knock',
      showHostStream: false,
      queueEnabled: true,
      hostParticipating: true,
    }),
  })
  return (await response.json()) as { id: string } | string
}

test('a repeated request creates only one activity, and a host can only have a limited number', async () => {
  // Both requests are under way at the same time, so the second can't rely on the first being
  // finished.
  const [first, again] = await Promise.all([make('one'), make('one')])
  expect(again).toEqual(first)
  // Twelve different keys, so each counts as a new activity and some go over the limit.
  const more = await Promise.all(Array.from({ length: 12 }, (_, index) => make(`more ${index}`)))
  expect(more.filter((answer) => answer === 'Too Many Entities').length).toBeGreaterThan(0)
  // The limit has been reached by now, but the known key still gets its first answer, because
  // nothing new is created.
  expect(await make('one')).toEqual(first)
})

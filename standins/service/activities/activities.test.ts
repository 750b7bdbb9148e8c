import { beforeEach, expect, test } from 'vitest'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'
import { sampleActivityId } from './samples.ts'

const DAY_MS = 24 * 3_600_000
/** Mirelle's own: full, with three applications. */
const CREW = sampleActivityId(7)
/** Pipsqueak's, with Mirelle in a semi-final. */
const CUP = sampleActivityId(3)

let mirelle: Session
let brandt: Session
let juno: Session
let passedMs = 0

const service = runTestService({ now: () => Date.now() + passedMs })
const { as, ask, statusOf } = service

beforeEach(async () => {
  passedMs = 0
  await ask('POST /__test/reset')
  ;[mirelle, brandt, juno] = await Promise.all([as('mirelle'), as('brandt'), as('junoexe')])
})

interface Entry {
  id: string
  status: string
  user: { displayName: string }
}
const entryOf = async (name: string) =>
  (await ask<Entry[]>(`GET /api/activities/${CREW}/members`, mirelle)).find(({ user }) => user.displayName === name)

test('only the host decides, and only members learn how to get in', async () => {
  const applicant = await entryOf('juno_exe')
  const member = `PATCH /api/activities/${CREW}/members/${applicant?.id}`
  const foreign = [
    [`GET /api/activities/${CREW}/members`, undefined],
    [member, { status: 'JOINED' }],
    [`PATCH /api/activities/${CREW}`, { title: 'Mine' }],
    [`PATCH /api/activities/${CREW}/status`, { status: 'ARCHIVED' }],
    [`DELETE /api/activities/${CREW}`, undefined],
    [`PATCH /api/activities/${CUP}/bracket/reset`, {}],
  ] as const
  for (const [route, body] of foreign) expect([route, await statusOf(route, juno, body)]).toEqual([route, 403])
  expect(await statusOf(member, undefined, { status: 'JOINED' })).toBe(401)

  const wayIn = async (player?: Session) =>
    (await ask<{ joinInstructionValue: string | null }>(`GET /api/activities/${CREW}`, player)).joinInstructionValue
  expect([await wayIn(), await wayIn(juno), await wayIn(mirelle)]).toEqual([
    null,
    null,
    'https://discord.gg/drownedbell',
  ])
})

test('who is accepted into a full activity waits, gets the next spot, and is told each time', async () => {
  const applicant = await entryOf('juno_exe')
  const letIn = () =>
    ask<Entry>(`PATCH /api/activities/${CREW}/members/${applicant?.id}`, mirelle, { status: 'JOINED' })
  expect([(await letIn()).status, (await letIn()).status]).toEqual(['QUEUED', 'QUEUED'])
  const seen = () => ask(`GET /api/activities/${CREW}`, juno)
  expect(await seen()).toMatchObject({ viewerStatus: 'QUEUED', viewerQueuePosition: 1, queuedCount: 1 })

  const halvard = await entryOf('halvard')
  await ask(`DELETE /api/activities/${CREW}/members/${halvard?.id}`, mirelle)
  expect((await letIn()).status).toBe('JOINED')
  expect(await seen()).toMatchObject({ viewerStatus: 'JOINED', joinInstructionValue: expect.any(String) })
  expect(await statusOf(`POST /api/activities/${CREW}/join`, await as('halvard'), {})).toBe(403)

  const { items } = await ask<{ items: { type: string }[] }>('GET /api/notifications', juno)
  expect(items.slice(0, 2).map(({ type }) => type)).toEqual([
    'ACTIVITY_QUEUE_PROMOTED',
    'ACTIVITY_APPLICATION_ACCEPTED',
  ])
})

test('an application answers every question, and counts once', async () => {
  const route = `POST /api/activities/${CREW}/join`
  const { questions } = await ask<{ questions: { id: string }[] }>(`GET /api/activities/${CREW}`, brandt)
  const answers = questions.map(({ id }) => ({ questionId: id, answer: 'Row' }))
  expect(await statusOf(route, brandt, { answers: answers.slice(1) })).toBe(400)
  const [first, second] = [await ask<Entry>(route, brandt, { answers }), await ask<Entry>(route, brandt, { answers })]
  expect([first.status, second.id]).toEqual(['PENDING', first.id])
})

test('an activity archives itself when its time is up, and takes nobody in then', async () => {
  passedMs = 5 * DAY_MS + 60_000
  brandt = await as('brandt')
  const night = sampleActivityId(1)
  expect(await ask(`GET /api/activities/${night}`, brandt)).toMatchObject({ status: 'ARCHIVED' })
  expect(await statusOf(`POST /api/activities/${night}/join`, brandt, {})).toBe(409)
})

test('an address of its own is free, and no id', async () => {
  const take = (slug: string) => statusOf(`PATCH /api/activities/${CREW}/slug`, mirelle, { slug })
  expect(await Promise.all(['horn-tournament', CUP, 'ab', 'Bells', 'bells'].map(take))).toEqual([
    409, 400, 400, 400, 200,
  ])
  expect(await ask('GET /api/activities/slug/bells')).toMatchObject({ id: CREW })
})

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

test('a host makes an activity once, however often it is asked for, and only so many', async () => {
  const [first, again] = await Promise.all([make('one'), make('one')])
  expect(again).toEqual(first)
  const more = await Promise.all(Array.from({ length: 12 }, (_, index) => make(`more ${index}`)))
  expect(more.filter((answer) => answer === 'Too Many Entities').length).toBeGreaterThan(0)
  expect(await make('one')).toEqual(first)
})

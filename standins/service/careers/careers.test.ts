/*
 * These tests run the service and send it real HTTP requests, for applications with a resume and
 * for new jobs. They pin the limits on a resume, the answer for a job that a visitor can't see,
 * who may download a resume, and that a request sent again with the same key is stored once. All
 * of them share one service and one staff session, which is made before the first test.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

let kestrel: Session

const service = runTestService()

beforeAll(async () => {
  kestrel = await service.as('kestrel')
})

/**
 * Written out rather than imported, so a changed limit in the service fails here. A file of
 * exactly this size still passes, and one more byte gives 413.
 */
const MOST_BYTES = 5_242_880
const resume = (name: string, size: number) => new File([new Uint8Array(size).fill(7)], name)

function apply(file: File, job = 'job-1', headers: Record<string, string> = {}) {
  const form = new FormData()
  const fields = { applicantName: 'Zoë', email: 'zoe@mail.example', usCitizen: 'false', stateOfResidence: 'WA' }
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  form.append('resume', file)
  return fetch(`${service.url}/api/careers/jobs/${job}/applications`, { method: 'POST', headers, body: form })
}

test.each([
  ['resume.PDF', MOST_BYTES, 'job-1', 201],
  ['resume.pdf', MOST_BYTES + 1, 'job-1', 413],
  ['resume.pdf.exe', 10, 'job-1', 415],
  ['resume.pdf', 10, 'job-4', 404], // closed, so others can't even find it
])('%s of %i bytes for %s: %i', async (name, size, job, status) => {
  expect((await apply(resume(name, size), job)).status).toBe(status)
})

test('an application that is sent again while the first one still arrives is stored once', async () => {
  const file = resume('resume.pdf', MOST_BYTES)
  // Neither call is awaited here, so both requests are under way together.
  const sent = ['first', 'again'].map(() => apply(file, 'job-1', { 'Idempotency-Key': 'zoe' }))
  const [first, again] = await Promise.all(sent.map(async (answer) => (await answer).json()))
  expect(again).toEqual(first)
})

test('only staff can download the resume, unchanged and with its name', async () => {
  const { id } = (await (await apply(resume('Zoë "CV".pdf', 4000))).json()) as { id: string }
  const address = `GET /api/careers/applications/${id}/resume`
  // Without a session the answer is 401, even though the application exists.
  expect((await service.call(address)).status).toBe(401)
  const answer = await service.call(address, kestrel)
  expect(answer.headers.get('content-disposition')).toContain(`filename*=UTF-8''Zo%C3%AB%20%22CV%22.pdf`)
  expect(new Uint8Array(await answer.arrayBuffer())).toEqual(new Uint8Array(4000).fill(7))
})

test('a job that is sent again, because the answer was lost, is only stored once', async () => {
  const posting = {
    title: 'Sound Designer',
    description: 'Horns.',
    status: 'OPEN',
    salary: null,
    postDate: '2027-01-01',
  }
  const headers = {
    'Content-Type': 'application/json',
    Authorization: `Bearer ${kestrel.access_token}`,
    'Idempotency-Key': 'one',
  }
  const post = () =>
    fetch(`${service.url}/api/careers/jobs`, { method: 'POST', headers, body: JSON.stringify(posting) })
  // The second `post` starts after the first has answered, so it has to find the stored job by its
  // key rather than join a request that is still running.
  const [first, second] = [await post(), await post()]
  expect(await second.json()).toEqual(await first.json())
})

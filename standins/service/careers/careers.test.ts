import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startService, type RunningService } from '../service.ts'
import { callAs, signInAs, type Session } from '../sign-in-as.ts'

let service: RunningService
let kestrel: Session
const dataFolder = mkdtempSync(join(tmpdir(), 'kestova-careers-'))

beforeAll(async () => {
  service = await startService({ port: 0, dataFolder, films: false })
  kestrel = await signInAs(service.url, 'email|player-kestrel')
})
afterAll(async () => {
  await service.close()
  rmSync(dataFolder, { recursive: true })
})

const MOST_BYTES = 5_242_880
const resume = (name: string, size: number) => new File([new Uint8Array(size).fill(7)], name)

function apply(file: File, job = 'job-1') {
  const form = new FormData()
  const fields = { applicantName: 'Zoë', email: 'zoe@mail.example', usCitizen: 'false', stateOfResidence: 'WA' }
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  form.append('resume', file)
  return fetch(`${service.url}/api/careers/jobs/${job}/applications`, { method: 'POST', body: form })
}

test.each([
  ['resume.PDF', MOST_BYTES, 'job-1', 201],
  ['resume.pdf', MOST_BYTES + 1, 'job-1', 413],
  ['resume.pdf.exe', 10, 'job-1', 415],
  ['resume.pdf', 10, 'job-4', 404], // closed, so outsiders don't even know of it
])('%s of %i bytes for %s: %i', async (name, size, job, status) => {
  expect((await apply(resume(name, size), job)).status).toBe(status)
})

test('staff alone get the resume, with the same bytes and its name', async () => {
  const { id } = (await (await apply(resume('Zoë "CV".pdf', 4000))).json()) as { id: string }
  const address = `GET /api/careers/applications/${id}/resume`
  expect((await callAs(service.url, address)).status).toBe(401)
  const answer = await callAs(service.url, address, kestrel)
  expect(answer.headers.get('content-disposition')).toContain(`filename*=UTF-8''Zo%C3%AB%20%22CV%22.pdf`)
  expect(new Uint8Array(await answer.arrayBuffer())).toEqual(new Uint8Array(4000).fill(7))
})

/*
 * Sends a generated sound file through the cloud scan, against a service started for the tests
 * that can be told to fail. The first test checks the scores and the loudness of a scan that
 * succeeds; the others check when a scan is repeated and when it is given up. Waiting is replaced
 * by a function that returns at once or moves the clock, so long limits pass quickly.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type SignedInService, startSignedInService } from '../../../tests/signed-in-service.ts'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { ffmpegPath } from '../../media/test/clips.ts'
import { runCloudSocialScan } from './cloud-scan.ts'
import { createSocialScansApi } from './social-scans-api.ts'

const START = 'POST /api/social-scans/:scanId/start'
const STATUS = 'GET /api/social-scans/:scanId'

let service: SignedInService
let tempFolder: string
let path: string

// The sound is only read by the tests, so one file serves them all. The service and the temporary
// folder start afresh each time.
beforeAll(async () => {
  service = await startSignedInService()
  path = join(newTempFolder('stream'), 'stream.m4a')
  // Swells five times a second, as a laugh does, for two of its four seconds.
  const laugh = 'aevalsrc=0.6*sin(2*PI*300*t)*max(0\\,sin(2*PI*5*t))*lt(t\\,2):s=48000:d=4'
  execFileSync(ffmpegPath, ['-v', 'error', '-f', 'lavfi', '-i', laugh, path])
})
beforeEach(async () => {
  await service.reset()
  tempFolder = newTempFolder('packed')
})
// Some tests replace the clock or the intervals, which would otherwise carry over into the next
// one.
afterEach(() => vi.useRealTimers())
afterAll(() => service.stop())

/**
 * Scans the sound with defaults for an undisturbed run. By default a wait is over at once, so
 * repeated attempts take no time.
 */
function hear({
  api = service.api,
  isStreaming = () => false,
  wait = async () => {},
}: {
  api?: Parameters<typeof createSocialScansApi>[0]
  isStreaming?: () => boolean
  wait?: (ms: number) => Promise<void>
} = {}) {
  const scan = runCloudSocialScan({ api: createSocialScansApi(api), ffmpegPath, tempFolder, isStreaming, wait })
  // The piece starts at 60,000 ms in the recording, and the offsets in the results are expected to
  // count from there.
  return scan({ path, startMs: 60_000, durationSec: 3.2 }, new AbortController().signal, () => {})
}

test('the service listens while the loudness is measured here', async () => {
  const { frames, windows } = await hear()
  // Ten frames on from 60,000 is 61,000, so the loudness has a value for every 100 ms.
  expect(frames[10]?.offsetMs).toBe(61_000)
  expect(frames[10]?.lufs).toBeGreaterThan(-20)
  // Windows of 975 ms begin 480 ms apart, so neighbours overlap by about half.
  expect(windows.map(({ offsetMs }) => offsetMs).slice(0, 3)).toEqual([60_000, 60_480, 60_960])
  expect(windows[0]).toMatchObject({ durationMs: 975, scores: { laughter: expect.closeTo(1, 0), scream: 0 } })
  // The laugh ends after two seconds, so the last window must hear none.
  expect(windows.at(-1)?.scores.laughter).toBe(0)
  const announced = (await service.requests()).find(({ route }) => route === 'POST /api/social-scans/uploads')
  expect(announced?.body).toMatchObject({ durationSeconds: 4 })
  expect(readdirSync(tempFolder)).toEqual([])
})

test('a scan that cannot start is tried ten times', async () => {
  // Nine failures leave the tenth attempt to succeed. Ten, further down, use up the attempts, and
  // the last answer becomes the error.
  await service.disturb(START, { status: 503, times: 9 })
  expect((await hear()).windows).not.toEqual([])
  await service.disturb(START, { status: 503, times: 10 })
  await expect(hear()).rejects.toThrow('the API answered 503')
})

/**
 * Moves the clock on by ten minutes per wait, so the limit of ninety is reached after about nine
 * waits.
 */
const tenMinutes = async () => void vi.setSystemTime(Date.now() + 10 * 60_000)
test('a scan that goes on for ninety minutes is given up', async () => {
  // Only the date is faked. Real timers keep running, as the requests to the service may need
  // them.
  vi.useFakeTimers({ toFake: ['Date'] })
  await service.disturb(STATUS, { status: 503, times: 1000 })
  await expect(hear({ wait: tenMinutes })).rejects.toThrow('the cloud scan never finished')
})

test('a scan of an account that is no longer signed in is not waited for', async () => {
  // Fails just once, so a second question would succeed. The rejection shows that a 404 isn't
  // asked again.
  await service.disturb(STATUS, { status: 404, times: 1 })
  await expect(hear()).rejects.toThrow('the API answered 404')
})

test('a stream that starts meanwhile has the line to itself', async () => {
  // Has to come before the scan starts, so that the interval it sets is the fake one.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const heard = hear({ isStreaming: () => true })
  // Runs the intervals two seconds on without waiting, enough for the scan to notice the stream.
  vi.advanceTimersByTime(2000)
  await expect(heard).rejects.toThrow('a stream started')
})

test('nothing is sent for a player who is signed out', async () => {
  // `call` is the working one, so a request sent in spite of the missing sign-in would appear in
  // the service's list.
  const signedOut = { isSignedIn: () => false, call: service.api.call }
  await expect(hear({ api: signedOut })).rejects.toThrow('not-signed-in')
  expect(await service.requests()).toEqual([])
})

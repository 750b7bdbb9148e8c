/*
 * Checks the way of a clip failure from log line to report: secrets are cut out of text, console
 * lines are kept in a bounded ring, failures are stored in a folder, and the player is asked to
 * send them. The redaction and ring tests call their functions directly. The others build the
 * whole diagnostics over a temporary folder, and the last one sends to a service started within
 * the test.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startService } from '../../../standins/service/service.ts'
import { signInAs } from '../../../standins/service/sign-in-as.ts'
import { createServiceApi } from '../../service/service-api.ts'
import { createClipDiagnostics, type ClipDiagnosticsOptions } from './clip-diagnostics.ts'
import { captureConsole, createConsoleLogRing, logTail } from './log-ring.ts'
import { redactLog } from './redact-log.ts'

const token = 'eyJhbGciOiJI.eyJzdWIiOiIx.c2lnbmF0dXJl'

// Each row pairs a line with what may remain of it. `token_count` stays, so a name that merely
// contains "token" isn't enough. The JSON rows hold escaped quotes, at which a value must not be
// taken to end, and one string that never closes.
test.each([
  [`sent Bearer ${token} along`, 'sent Bearer <redacted> along'],
  [`?access=${token}&x=1`, '?access=<redacted>&x=1'],
  [
    'kestova-desktop://callback?code=a%20b&state=c&tab=clips',
    'kestova-desktop://callback?code=<redacted>&state=<redacted>&tab=clips',
  ],
  ['non-JSON: access_token=abc&expires=5', 'non-JSON: access_token=<redacted>&expires=5'],
  ['[gep] info credentials/any = abc def', '[gep] info credentials/any = <redacted>'],
  ['info me/session_token = abc', 'info me/session_token = <redacted>'],
  ['info me/token_count = 12', 'info me/token_count = 12'],
  ['{"password":"a\\"b\\\\","name":"x"}', '{"password":"<redacted>","name":"x"}'],
  [
    JSON.stringify({ info: JSON.stringify({ apiKey: 'a"b', n: 'x' }) }),
    '{"info":"{\\"apiKey\\":\\"<redacted>\\",\\"n\\":\\"x\\"}"}',
  ],
  ['{"token":"cut off', '{"token":"<redacted>'],
  ['C:\\Users\\Jane Doe\\Videos', 'C:\\Users\\<user>\\Videos'],
  ['"c:\\\\users\\\\jane\\\\a.mp4"', '"c:\\\\users\\\\<user>\\\\a.mp4"'],
  ['no room in /home/jane/Videos now', 'no room in /home/<user>/Videos now'],
])('the log keeps of %j only %j', (line, kept) => {
  expect(redactLog(line)).toBe(kept)
})

test('one chatty part leaves room for the others, in the ring and in a report', () => {
  const ring = createConsoleLogRing()
  ring.push('warn', ['[recorder] first', new Error('why')])
  for (let line = 0; line < 200; line += 1) ring.push('log', [`[gep] ${line}`])
  const lines = ring.snapshot().map(({ message }) => message)
  expect([lines.length, lines[1], lines.at(-1)]).toEqual([101, '[gep] 100', '[gep] 199'])
  const tail = logTail(ring.snapshot()).map(({ message }) => message)
  expect([tail.length, tail[1]]).toEqual([34, '[gep] 167'])
  // The line break after the message shows that the error's stack is kept too.
  expect(tail[0]).toMatch(/^\[recorder\] first Error: why\n/)
})

test('the console prints as before while the ring listens, and is given back', () => {
  const print = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Here `console.warn` is already the mock, and releasing must put back this very function.
  const spied = console.warn
  const ring = createConsoleLogRing()
  const release = captureConsole(ring)
  console.warn('[a] b', { c: 1 })
  release()
  expect(console.warn).toBe(spied)
  expect(print).toHaveBeenCalledWith('[a] b', { c: 1 })
  expect(ring.snapshot()).toMatchObject([{ level: 'warn', message: '[a] b {"c":1}' }])
  print.mockRestore()
})

let folder: string
// A new folder for each test, as stored failures would otherwise carry over into the next one's
// counts.
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'kestova-diagnostics-'))))
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * Collects the count of each prompt in `prompts`. The given options are spread last, so a test can
 * replace any default, such as the service.
 */
function createDiagnostics(options: Partial<ClipDiagnosticsOptions> = {}) {
  const prompts: number[] = []
  const diagnostics = createClipDiagnostics({
    userDataFolder: folder,
    appVersion: '1.2.3',
    runtime: 'desktop',
    service: createServiceApi({ serviceUrl: 'http://127.0.0.1:9', accessToken: () => undefined }),
    hasAccount: () => true,
    isWindowInView: () => true,
    prompt: ({ count }) => prompts.push(count),
    capturesConsole: false,
    ...options,
  })
  return { diagnostics, prompts }
}

test('the player is asked once, when no game runs, until the page asks again or waves it away', async () => {
  const { diagnostics, prompts } = createDiagnostics()
  const context = { bufferArmed: true, clipsFolder: folder }
  // Nine failures go in and eight stay: number 0 is dropped, which makes number 1 the oldest
  // record.
  for (let failure = 0; failure < 9; failure += 1)
    await diagnostics.captureClipFailure('no-file', `number ${failure}`, context)
  const { version, records } = JSON.parse(readFileSync(join(folder, 'clip-diagnostics.json'), 'utf8'))
  expect([version, records.length, records[0].detail]).toEqual([1, 8, 'number 1'])
  expect(records[0]).toMatchObject({
    reason: 'no-file',
    appVersion: '1.2.3',
    bufferArmed: true,
    clipsFolderFreeBytes: expect.any(Number),
  })

  // A running game holds the prompt back. The next call asks, and the one after is silent because
  // the player was already asked.
  diagnostics.maybePrompt(true)
  diagnostics.maybePrompt(false)
  diagnostics.maybePrompt(false)
  // Clears that flag, so the following call asks a second time.
  diagnostics.promptListenerAttached()
  diagnostics.maybePrompt(false)
  // Dismissing clears the flag as well, so the silence afterwards comes from the store having
  // nothing left to ask about. The eight records still count as unsent.
  await diagnostics.dismiss()
  diagnostics.maybePrompt(false)
  expect([prompts, diagnostics.unsentCount()]).toEqual([[8, 8], 8])
})

test('reports reach the service once, and stay while they cannot', async () => {
  // Port 0 lets the system pick a free one, which `service.url` then tells.
  const service = await startService({ port: 0, dataFolder: join(folder, 'service'), controls: true, films: false })
  let accessToken: string | undefined
  const { diagnostics } = createDiagnostics({
    service: createServiceApi({ serviceUrl: service.url, accessToken: () => accessToken }),
  })
  // With nothing stored, `send` reports success without calling the service, so the missing
  // sign-in doesn't matter yet.
  expect(await diagnostics.send()).toEqual({ ok: true, status: 200 })
  await diagnostics.captureClipFailure('capture-timeout', undefined, {})
  expect(await diagnostics.send()).toEqual({ ok: false, status: 401, message: 'Not signed in' })
  accessToken = 'expired'
  expect(await diagnostics.send()).toMatchObject({ ok: false, status: 401 })
  // The token is read through a function, so the same diagnostics object goes from signed out to
  // expired to signed in.
  accessToken = (await signInAs(service.url, 'email|player-mirelle')).access_token
  // Both refused attempts left the record in place, since records are marked as sent only after a
  // good answer.
  expect(diagnostics.unsentCount()).toBe(1)
  expect(await diagnostics.send(' it happened again ')).toMatchObject({ ok: true })
  expect(diagnostics.unsentCount()).toBe(0)
  await service.close()

  // The service is closed by now, so no HTTP answer comes and the status is 0.
  await diagnostics.captureClipFailure('no-file', undefined, {})
  expect(await diagnostics.send()).toMatchObject({ ok: false, status: 0, message: expect.any(String) })
})

/*
 * Checks how the recording setup reads the encoder of OBS, warns of dangers and switches the
 * encoder. A real client talks to a test program started for each test, whose profile and free
 * space the tests set. Results show in the status board and in the list of warnings, both made
 * anew each time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ObsHealthWarning } from '../../../shared/bridge/obs.ts'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { startStreamingProgram, type StreamingProgram } from '../test/streaming-program.ts'
import { systemTextsIn } from '../../texts/system-texts.ts'
import { createObsClient, type ObsClient } from './obs-client.ts'
import { createObsStatusBoard, type ObsStatusBoard } from './obs-status.ts'
import { createRecordingSetup, type RecordingSetup } from './recording-setup.ts'

let program: StreamingProgram
let client: ObsClient
let status: ObsStatusBoard
let setup: RecordingSetup
let warnings: ObsHealthWarning[]

beforeEach(async () => {
  program = await startStreamingProgram({ folder: newTempFolder('obs-setup') })
  client = createObsClient({ port: program.port, password: null, onLost: () => undefined })
  await client.connect()
  status = createObsStatusBoard()
  warnings = []
  // Made only after the client has connected, because the setup looks at the encoder at once and
  // swallows a failure.
  setup = createRecordingSetup({
    client,
    status,
    // With capture and the start on going live both on, a separate encoder is warned of even while
    // nothing records.
    settings: () => ({ captureEnabled: true, startRecordOnLive: true, stopRecordOnStreamEnd: true }),
    warn: (warning) => warnings.push(warning),
    texts: () => systemTextsIn('en-US'),
  })
})
afterEach(async () => {
  client.close()
  await program.close()
})

test.each([
  [{}, 'shared'],
  [{ 'SimpleOutput.RecQuality': 'Small' }, 'separate'],
  [{ 'Output.Mode': 'Advanced', 'AdvOut.RecEncoder': 'none' }, 'shared'],
  [{ 'Output.Mode': 'Advanced', 'AdvOut.RecEncoder': 'obs_x264' }, 'separate'],
  [{ 'Output.Mode': 'Advanced', 'AdvOut.RecType': 'FFmpeg' }, 'custom'],
])('with %o OBS records by an encoder that is %s', async (parameters, expected) => {
  program.setProfile(parameters)
  setup.profileChanged()
  // `profileChanged` returns before OBS has answered, so the result has to be waited for.
  await vi.waitFor(() => expect(status.current.recordEncoder).toBe(expected))
})

test('each danger to a recording is told once, until another profile of OBS counts', async () => {
  // 300 MB is 0.29 GB, which rounds to 0 and is raised to 1, hence the "1 GB free" in the message.
  program.setFreeSpace(300)
  program.setProfile({ 'SimpleOutput.RecQuality': 'Small', 'SimpleOutput.RecFormat2': 'mp4' })
  await setup.check()
  await setup.check()
  expect(warnings.map(({ kind }) => kind).toSorted()).toEqual(['low-disk', 'plain-mp4', 'separate-encoder'])
  expect(warnings.find(({ kind }) => kind === 'low-disk')).toMatchObject({
    freeMb: 300,
    message: expect.stringContaining('1 GB free'),
  })
  // Forgets the given warnings before its first await, so the check right after it tells all three
  // again: 3 + 3 = 6.
  setup.profileChanged()
  await setup.check()
  expect(warnings).toHaveLength(6)
})

test('OBS is switched to the encoder of the stream, but not while it is live', async () => {
  program.setProfile({ 'SimpleOutput.RecQuality': 'Small' })
  status.change({ streaming: true })
  expect(await setup.useStreamEncoder()).toEqual({ ok: false, reason: 'live' })
  expect(program.calls).not.toContain('SetProfileParameter')
  status.change({ streaming: false })
  expect(await setup.useStreamEncoder()).toEqual({ ok: true })
  // The profile now says "Stream", which would read as shared. The pending state must outlast the
  // check, since OBS keeps the old encoder until it restarts.
  await setup.check()
  expect(status.current.recordEncoder).toBe('restart-pending')
  expect(warnings).toEqual([])
})

/*
 * Drives createCameraCapture through the life of its hidden window without a real camera or page.
 * The fake windows go into a list as they are opened, and a test calls their answers as the page
 * would. Settings are a plain object that tests change before they call refresh. Timers are fake,
 * so the waits for disarming, starting and retrying pass at once, and each test then checks which
 * windows are still open.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Handlers } from '../../shared/bridge/define.ts'
import type { facecamAPI } from '../../shared/bridge/small-windows.ts'
import type { AppWindow, WindowOptions } from '../runtime/runtime.ts'
import { createWindowEmitter } from '../runtime/windows/window-events.ts'
import { createCameraCapture, type CameraCaptureOptions, type CaptureSettings } from './camera-capture.ts'
import type { CameraPiece, Footage } from './footage.ts'

/** One hidden window, and what its page can tell. */
interface OpenedWindow {
  query: URLSearchParams
  page: Handlers<typeof facecamAPI>
  isClosed: boolean
  /** Its page has crashed, or never came. */
  crash(): void
}
let opened: OpenedWindow[]
let stored: CameraPiece[]
/**
 * The captured camera is listed although it is undefined, so that the reset before each test also
 * clears what noteCapturedCamera stored.
 */
const choices = {
  facecamEnabled: true,
  facecamDeviceId: 'a',
  facecamDeviceLabel: 'Cam',
  recordMicrophoneAudio: true,
  microphoneDeviceId: undefined as string | undefined,
  facecamCapturedCamera: undefined,
}
const usualChoices = { ...choices }

beforeEach(() => {
  vi.useFakeTimers()
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => undefined)
  Object.assign(choices, usualChoices)
  opened = []
  stored = []
  isOwed = false
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Takes the place of windows.open. The newest window is last in the list, and closing only sets a
 * flag, without a closed event.
 */
function open({ path, answers }: WindowOptions) {
  const { on, emit } = createWindowEmitter()
  const window: OpenedWindow = {
    query: new URLSearchParams(path.split('?')[1]),
    page: answers as OpenedWindow['page'],
    isClosed: false,
    // A crash arrives as load-failed, which the capture window passes on as a failure with that
    // reason.
    crash: () => emit('load-failed', { code: -2, description: 'net::ERR_FAILED', address: '' }),
  }
  opened.push(window)
  return { on, close: async () => void (window.isClosed = true) } as unknown as AppWindow
}

const footage: Footage = {
  prepare: async () => undefined,
  add: async (piece) => void stored.push(piece),
  segments: async () => [],
  // With no footage ever there, a wait goes on to flush the page and ask for the arrival.
  has: () => false,
  arrival: async () => undefined,
  sweep: async () => undefined,
  clearRest: async () => void (stored = []),
  isOwed: () => isOwed,
}
let isOwed = false

/** The camera of somebody who plays, with the first window open. */
async function playing(more: Partial<CameraCaptureOptions> = {}) {
  const capture = createCameraCapture({
    surroundings: { windows: { open }, bridge: { send: () => undefined } },
    settings: {
      get: (name: keyof typeof choices) => choices[name],
      noteCapturedCamera: async (camera) => void Object.assign(choices, { facecamCapturedCamera: camera }),
    } as CaptureSettings,
    footage,
    deviceAccess: async () => 'unknown',
    microphoneLabel: async () => 'Headset',
    ...more,
  })
  capture.refresh()
  // The camera is enabled, but no game is recorded yet, so refresh must open nothing.
  expect(opened).toEqual([])
  capture.noteRecorderArmed(true)
  // Zero milliseconds are enough to let the promises before the opening settle: device access,
  // microphone label and footage folder.
  await vi.advanceTimersByTimeAsync(0)
  return capture
}
const isOpen = () => opened.map(({ isClosed }) => !isClosed)

test('the camera is recorded while a game is, also when its buffer is made anew', async () => {
  const capture = await playing()
  expect(Object.fromEntries(opened[0]?.query ?? [])).toMatchObject({ deviceLabel: 'Cam', microphoneLabel: 'Headset' })
  await opened[0]?.page.ready('Cam', 'Cam', 'Headset')
  expect([capture.capturingCamera(), choices.facecamCapturedCamera]).toEqual(['Cam', { deviceId: 'a', label: 'Cam' }])

  capture.noteRecorderArmed(false)
  // One second short of the 10 s after which a stopped buffer counts as the end of the game.
  // Arming again cancels that timer.
  await vi.advanceTimersByTimeAsync(9000)
  capture.noteRecorderArmed(true)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(isOpen()).toEqual([true])

  capture.noteRecorderArmed(false)
  await capture.whileAttaching(async () => {
    // The 10 s run out in here, but the running task keeps the window open. It closes when the
    // task ends.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(isOpen()).toEqual([true])
  })
  expect(isOpen()).toEqual([false])
})

test('a window that was replaced says nothing about the one that took its place', async () => {
  const capture = await playing()
  choices.facecamDeviceLabel = 'Other'
  // The label is part of the recording's key, so a new one closes the first window and opens a
  // second.
  capture.refresh()
  await vi.advanceTimersByTimeAsync(0)
  // These calls reach a closed window and must neither store a piece nor end the second recording.
  await opened[0]?.page.failed('camera-ended')
  await opened[0]?.page.segment(1, 5000, new Uint8Array([1]))
  expect([isOpen(), stored, capture.lastFailure()]).toEqual([[false, true], [], undefined])
  await opened[1]?.page.failed('camera-ended')
  expect([isOpen(), capture.lastFailure()?.reason]).toEqual([[false, false], 'camera-ended'])
})

test('what the microphone heard is deleted once it is off', async () => {
  const capture = await playing()
  await opened[0]?.page.ready('Cam', 'Cam', 'Headset')
  await opened[0]?.page.segment(1, 5000, new Uint8Array([1]))
  // A start that is not a positive finite number is dropped, so one piece is stored and not two.
  await opened[0]?.page.segment(Number.NaN, 5000, new Uint8Array([1]))
  expect(stored).toHaveLength(1)
  choices.recordMicrophoneAudio = false
  capture.refresh()
  await vi.advanceTimersByTimeAsync(0)
  // The old footage is gone, and the camera goes on in a new window that is told not to record
  // sound.
  expect([stored, isOpen(), opened[1]?.query.get('microphone')]).toEqual([[], [false, true], '0'])
})

test('a camera that is switched off has its last piece for a clip that is being saved, and forgets it afterwards', async () => {
  isOwed = true
  let forgotten = 0
  const waiting: (() => void)[] = []
  const capture = await playing({
    footage: {
      ...footage,
      // The wait lasts until the test resolves it, so the moment before the last piece arrives can
      // be checked.
      arrival: () => new Promise((resolve) => waiting.push(resolve)),
      clearRest: async () => void (forgotten += 1),
    },
  })
  choices.facecamEnabled = false
  capture.refresh()
  expect(isOpen()).toEqual([true])
  waiting[0]?.()
  await vi.advanceTimersByTimeAsync(0)
  expect([isOpen(), forgotten]).toEqual([[false], 1])
  // While a clip was owed, the sweep timer stayed on. Its next round finds nothing owed, clears
  // the rest and stops the timer, hence two and not more.
  isOwed = false
  await vi.advanceTimersByTimeAsync(60_000)
  expect(forgotten).toBe(2)
})

test('a page that has crashed is not taken for one that records', async () => {
  const capture = await playing()
  await opened[0]?.page.ready('Cam', 'Cam', 'Headset')
  opened[0]?.crash()
  // The ready call had ended the start watch, so only the crash itself can have closed this
  // window.
  expect([isOpen(), capture.capturingCamera(), capture.lastFailure()?.reason]).toEqual([[false], '', 'load-failed'])
})

test('a camera that drops out is tried again every minute, and fails until it is there', async () => {
  const capture = await playing()
  await opened[0]?.page.ready('Cam', 'Cam', '')
  await opened[0]?.page.failed('camera-ended')
  await vi.advanceTimersByTimeAsync(60_000)
  // The new window alone does not clear the failure; only its ready call does, as the third window
  // shows.
  expect([isOpen(), capture.lastFailure()?.reason]).toEqual([[false, true], 'camera-ended'])
  await opened[1]?.page.failed('camera-not-opened')
  await vi.advanceTimersByTimeAsync(60_000)
  await opened[2]?.page.ready('Cam', 'Cam', '')
  expect([isOpen(), capture.lastFailure()]).toEqual([[false, false, true], undefined])
})

test('a camera that does not start is told and left, one that the system refuses is not tried', async () => {
  const capture = await playing()
  // The page never calls ready, so the start watch closes the window after 15 s.
  await vi.advanceTimersByTimeAsync(15_000)
  expect([isOpen(), capture.lastFailure()?.reason]).toEqual([[false], 'capture-never-started'])
  // Emptied because playing expects that no window has been opened before the game.
  opened = []
  const refused = await playing({ deviceAccess: async () => 'denied' })
  expect([opened, refused.lastFailure()?.reason]).toEqual([[], 'os-camera-denied'])
})

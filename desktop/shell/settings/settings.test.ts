import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BackgroundRun } from '../window/background-run.ts'
import { settingsHandlers } from './settings-handlers.ts'
import { normalizeSettings } from './settings-record.ts'
import type { SettingsServices } from './settings-services.ts'
import { createSettingsStore, SETTINGS_FILE } from './settings-store.ts'

let folder: string
let path: string
// The path is set here but no file is made, so a test begins without stored settings unless it
// writes some itself.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kestova-settings-'))
  path = join(folder, SETTINGS_FILE)
})
afterEach(() => {
  rmSync(folder, { recursive: true, force: true })
  vi.restoreAllMocks()
})

/**
 * Reads the disk past the store, to show what was really written.
 */
const stored = () => JSON.parse(readFileSync(path, 'utf8'))
/**
 * Each call builds a new store on the same folder, much as a restart of the program would.
 */
const openStore = () => createSettingsStore({ folder })

const nothing = () => undefined

const noVoiceClip: SettingsServices['voiceClip'] = { isOffered: false, refresh: nothing, status: () => 'off' }

/**
 * A test passes just the services it watches; the others do nothing or give a fixed answer. Two
 * calls within one test share the folder, so the second page starts from what the first has
 * stored.
 */
function openPage({ clippingSwitched = nothing, voiceClip = noVoiceClip }: Partial<SettingsServices> = {}) {
  const store = openStore()
  const backgroundRun = { isEnabled: () => false, enable: async () => false } as unknown as BackgroundRun
  const handlers = settingsHandlers({
    store,
    services: {
      recorder: nothing,
      autoClips: { refreshStatus: async () => {}, view: () => [], withTriggers: nothing, withKillCount: nothing },
      discord: { refresh: nothing },
      nowPlaying: { refresh: nothing },
      voiceClip,
      camera: {
        refresh: nothing,
        access: async () => ({ state: 'unknown', canPrompt: false }),
        ensureAccess: async () => 'unknown',
        openPrivacySettings: async () => false,
        isFailing: () => false,
        recordingLabel: nothing,
        chooseBorder: async () => ({ ok: false, problem: 'cancelled' }),
        borderPreview: async () => null,
      },
      ads: { openPrivacySettings: async () => {}, clearUserEmail: nothing },
      clippingSwitched,
      reevaluateUpdates: nothing,
      undoWindowPlacement: nothing,
    },
    backgroundRun,
    applyLoginItem: async () => undefined,
  })
  return { store, handlers }
}

// Each row holds a name, the raw content and what must remain of it besides the version. In the
// camera row 2500 is held to 1000, `leadMs: 100` reads as an offset of -40, and both the 0 and the
// entry that is no object disappear. Unknown top-level names survive, while strangers inside a
// known list are dropped. A list or pad setting with nothing valid left is absent altogether.
test.each([
  ['a value outside its set', { clipLengthSeconds: 45 }, {}],
  ['what a newer Kestova has stored', { theme: 'light' }, { theme: 'light' }],
  ['an older version', { version: 3, captureHeight: 1080 }, { captureHeight: 1080 }],
  ['a former name', { captionStylePreset: 'karaoke' }, { captionStylePreset: 'bold-pop' }],
  ['pad buttons out of order', { capturePad: { buttons: ['south', 'leftshoulder'], holdMs: 0 } }, {}],
  [
    'pad buttons in order',
    { capturePad: { buttons: ['leftshoulder', 'south'], holdMs: 600 } },
    { capturePad: { buttons: ['leftshoulder', 'south'], holdMs: 600 } },
  ],
  ['a list with strangers', { mutedCaptureSounds: ['autoClip', 'horn'] }, { mutedCaptureSounds: ['autoClip'] }],
  ['a list of strangers', { hiddenClipIds: [1, null] }, {}],
  ['triggers', { autoClipTriggers: { a: ['kill', 3], b: 'ace' } }, { autoClipTriggers: { a: ['kill'] } }],
  [
    'camera offsets',
    { facecamTiming: { Cam: { offsetMs: 2500 }, Older: { leadMs: 100 }, Same: { offsetMs: 0 }, Bad: 3 } },
    { facecamTiming: { Cam: { offsetMs: 1000 }, Older: { offsetMs: -40 } } },
  ],
  [
    'cloud choices that are not complete',
    { clipCloudChoicesByUser: { user: { autoImport: true, autoDeleteLocal: 'yes' }, other: 3 } },
    {
      clipCloudChoicesByUser: {
        user: {
          autoDeleteLocal: false,
          autoImport: true,
          screenshotAutoImport: false,
          screenshotAutoDeleteLocal: false,
        },
      },
    },
  ],
  ['text instead of settings', 'hello', {}],
])('reads %s', (_, file, expected) => {
  // The version is 4 whatever the input said, even for a text.
  expect(normalizeSettings(file)).toEqual({ version: 4, ...expected })
})

test('a write drops what is not valid, and keeps what it does not know', async () => {
  // The file mixes the three cases: 45 is not an allowed length, `captureHeight` is valid, and
  // `theme` is unknown. One unrelated write is enough to bring the whole file into its present
  // form.
  writeFileSync(path, JSON.stringify({ version: 3, clipLengthSeconds: 45, captureHeight: 1080, theme: 'light' }))
  await openStore().write({ showInGameBanner: false })
  expect(stored()).toEqual({ version: 4, captureHeight: 1080, theme: 'light', showInGameBanner: false })
})

test('a setter answers what is stored, not what was wished', async () => {
  mkdirSync(path) // a folder in the file's place cannot be read or written
  // Silences the expected warnings and records them for the last check.
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const { handlers } = openPage()
  // The wish was false, but nothing could be stored, so the usual value true is the honest answer.
  expect(await handlers.setClipping(false)).toBe(true)
  // Compares the first argument of each warning; the error text behind it differs between systems.
  expect(warnings.mock.calls.map(([line]) => line)).toContain('[settings] failed to write desktop settings:')
})

/** The page may send anything, whatever the types say. */
const send = (handler: (...args: never[]) => unknown, ...args: unknown[]) => handler(...(args as never[]))

test('setters check what the page sends', async () => {
  const { handlers, store } = openPage()
  expect(await send(handlers.setClipLength, 120)).toBe(120)
  // The refused 45 leaves the 120 from the call before in place, not the usual length.
  expect(await send(handlers.setClipLength, 45)).toBe(120)
  // The text 'true' is not the boolean and does not switch clipping on.
  expect(await send(handlers.setClipping, 'true')).toBe(false)
  // Here the usual value is true, and the text 'no' does not change it; the real false on the next
  // line does.
  expect(await send(handlers.setFacecamSeparateTrack, 'no')).toBe(true)
  expect(await send(handlers.setFacecamSeparateTrack, false)).toBe(false)
  // An unknown sound mutes nothing, and the answer still lists the three known ones.
  expect(await send(handlers.setCaptureSound, 'horn', false)).toEqual({
    clipSaved: true,
    autoClip: true,
    screenshotSaved: true,
  })
  expect(await send(handlers.setCaptureSound, 'autoClip', false)).toMatchObject({ autoClip: false })
  // Each plain object inherits something called `constructor`, so this label shows that offsets
  // are looked up among own entries. The 2500 is held to 1000.
  expect(await send(handlers.setFacecamOffset, 2500, 'constructor')).toEqual({ label: 'constructor', offsetMs: 1000 })
  await send(handlers.setFacecamOffset, 0, 'constructor')
  // An offset of 0 is not kept, and without entries the whole preference goes.
  expect(store.get('facecamTiming')).toBeUndefined()
})

test('a camera takes over the offset that was set before it was known by name', async () => {
  const { handlers, store } = openPage()
  // The empty label files the offset under the nameless camera.
  expect(await handlers.setFacecamOffset(-250, '')).toEqual({ label: '', offsetMs: -250 })
  await store.noteCapturedCamera({ deviceId: '', label: 'Cam' })
  // No label is passed, so the store has to find the camera itself. The noted device id is empty,
  // like the choice nobody has made, and the recorded label 'Cam' is used.
  expect(await handlers.getFacecamOffset()).toEqual({ label: 'Cam', offsetMs: -250 })
  // The nameless entry must be gone, or the next new camera would inherit the same offset.
  expect(store.get('facecamTiming')).toEqual({ Cam: { offsetMs: -250 } })
})

test('a cloud choice that is not given keeps its stored value', async () => {
  const { handlers } = openPage()
  await handlers.setClipCloudChoices('user', { autoDeleteLocal: true, autoImport: false, screenshotAutoImport: true })
  // Leaves out `screenshotAutoImport`, which the first call had set to true; the two given choices
  // swap their values.
  await handlers.setClipCloudChoices('user', { autoDeleteLocal: false, autoImport: true })
  expect(await handlers.getClipCloudChoices('user')).toEqual({
    answered: true,
    autoDeleteLocal: false,
    autoImport: true,
    screenshotAutoImport: true,
    screenshotAutoDeleteLocal: false,
  })
  // Answers belong to one user key; another user still counts as not asked.
  expect(await handlers.getClipCloudChoices('other')).toMatchObject({ answered: false })
})

test('whoever records the game hears of clipping being switched', async () => {
  const switched: boolean[] = []
  const { handlers } = openPage({ clippingSwitched: (on) => switched.push(on) })
  await handlers.setClipping(false)
  await handlers.setClipping(true)
  // The service hears each switch with its new value, in the order of the calls.
  expect(switched).toEqual([false, true])
})

test('a build that does not know the words offers no spoken clips', async () => {
  const { store, handlers } = openPage()
  expect([await handlers.getVoiceClipOffered(), await handlers.getVoiceClip()]).toEqual([false, false])
  expect(await handlers.setVoiceClip(false)).toBe(false)
  // The setter answered false because nothing is offered, yet the stored preference is untouched
  // and applies once a build offers spoken clips.
  expect(store.get('voiceClipEnabled')).toBe(true)

  // The same folder with a service that offers them: the stored true shows through, and now the
  // setter does store false.
  const known = openPage({ voiceClip: { ...noVoiceClip, isOffered: true } })
  expect([await known.handlers.getVoiceClip(), await known.handlers.setVoiceClip(false)]).toEqual([true, false])
  expect(known.store.get('voiceClipEnabled')).toBe(false)
})

/*
 * Checks what Kestova does with Windows itself: stored tokens, captions of speech, commands in the
 * registry and the user's choice for the camera. The tests share one running program and its home
 * folder, which are set up once, and they reach the host through `ask`. Where Windows would start
 * Kestova, a test reads the command from the registry, runs it and watches the processes and
 * windows of this machine from outside.
 */
import { spawnSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { laySpeechModel, LINES } from '../../desktop/media/test/speech-model.ts'
import { captions } from '../../shared/bridge/captions.ts'
import { media } from '../../shared/bridge/media.ts'
import { settings } from '../../shared/bridge/settings.ts'
import { signIn } from '../../shared/bridge/sign-in.ts'
import { layClips } from '../lay-clips.ts'
import { holdOpen, runOnWindows, toWindows } from './wine.ts'
import { startOnWindows, type WindowsKestova } from './windows-kestova.ts'

const SCAN_MS = 100
/** On Wine, the start takes long to check whether everything is built. */
const START_MS = 60_000

let kestova: WindowsKestova
beforeAll(async () => {
  // `startOnWindows` gets this object before it has any content and copies its entries only after
  // `prepare` has ended. So `prepare` has to fill this same object: a new one would never reach
  // the program.
  const environment = {}
  kestova = await startOnWindows({
    player: 'Zoé ゲーム',
    environment,
    async prepare(home) {
      layClips(home, { 'a.mp4': { colors: ['red', 'blue', 'lime'] } })
      Object.assign(environment, laySpeechModel(join(home, 'AppData', 'Roaming', 'Kestova')))
    },
  })
})
afterAll(() => kestova?.stop())

test('Windows keeps the tokens of a sign-in for the next start, and nobody else can read them', async () => {
  const tokens = { accessToken: 'an access token', refreshToken: 'a refresh token' }
  await kestova.ask(signIn.storeDesktopTokens, tokens)
  // After a restart, the tokens can't come from the memory of the old process, so reading them
  // proves that they were stored.
  await kestova.restart()
  expect(await kestova.ask(signIn.readDesktopTokens)).toEqual(tokens)
  const stored = readFileSync(join(kestova.home, 'AppData', 'Roaming', 'Kestova', 'kestova-auth.bin'))
  // Both values contain the word "token", so a file with their plain text would fail here.
  expect(stored.includes('token')).toBe(false)
})

test('new tokens replace the old ones even while a virus scanner reads their file', async () => {
  const file = join(kestova.home, 'AppData', 'Roaming', 'Kestova', 'kestova-auth.bin')
  // Starts the action while the file is held, and lets go after 100 ms. The holder shares only
  // reading, so replacing or deleting the file can't succeed before that, and the action has to
  // last until it can. Awaiting the action before the release would leave the file held
  // throughout.
  const whileScanned = async (action: () => Promise<void>) => {
    const release = await holdOpen(file)
    await Promise.all([action(), delay(SCAN_MS).then(release)])
  }
  // The holder opens only a file that exists, so the first tokens are stored before any hold.
  await kestova.ask(signIn.storeDesktopTokens, { accessToken: 'an old token', refreshToken: 'an old refresh token' })
  const tokens = { accessToken: 'a newer token', refreshToken: 'a newer refresh token' }
  await whileScanned(() => kestova.ask(signIn.storeDesktopTokens, tokens))
  expect(await kestova.ask(signIn.readDesktopTokens)).toEqual(tokens)
  await whileScanned(() => kestova.ask(signIn.clearDesktopTokens))
  expect(existsSync(file)).toBe(false)
})

test('speech in a clip is written down', async () => {
  const [clip] = await vi.waitUntil(async () => {
    const clips = await kestova.ask(media.getClips)
    // Gives `false` while there are no clips, which keeps the wait going, and then the list
    // itself, which `waitUntil` returns.
    return clips.length > 0 && clips
  }, START_MS)
  const clipId = clip?.id ?? ''
  expect(await kestova.ask(captions.prepareCaptions, clipId)).toBe(true)
  await kestova.ask(captions.setEnabled, true)
  // The words are joined without a separator, so they bring their own spaces: `' one'` and `'
  // two'` become `one two` once trimmed.
  const cues = LINES.map(({ words }) => ({ text: words.join('').trim() }))
  // The number of cues has to match, but further properties of a cue, beside its text, are
  // ignored.
  expect(await kestova.ask(captions.transcribe, { clipId, audio: 'everything' })).toMatchObject({ ok: true, cues })
})

/** The command that Windows runs for an entry of its registry, which the program writes while it starts. */
async function commandIn(key: string): Promise<string[]> {
  // `reg query` fails while the key is missing, and `runOnWindows` then throws. `waitFor` tries
  // again after an error, where `waitUntil` would pass it on.
  const entries = await vi.waitFor(() => runOnWindows('reg', ['query', `HKCU\\${key}`]), START_MS)
  // Takes only the quoted parts and removes their quotes: `"C:\a.exe" "%1"` gives `C:\a.exe` and
  // `%1`.
  return Array.from(entries.match(/"[^"]*"/g) ?? [], (argument) => argument.slice(1, -1))
}

/**
 * Runs such a command as Windows would, until the start that it makes has ended. Returns whether a console was visible.
 */
async function runUnseen(command: readonly string[], mark: string) {
  // Wine's script host rejects the argument for the language, and knows it by the file's ending.
  kestova.run(command.filter((argument) => !argument.startsWith('//E:')))
  // `run` returns nothing to wait for, so the start is found by its full command line. The mark
  // has to follow `start.mjs` there, and status 0 means that a process matched.
  const isStarting = () => spawnSync('pgrep', ['-f', '--', `start\\.mjs.*${mark}`]).status === 0
  // The start has to be seen first. Otherwise, the next wait could end before it has even begun.
  await vi.waitUntil(isStarting, START_MS)
  let hasConsole = false
  await vi.waitUntil(() => {
    // Once a console was seen, the answer stays true, even if the window closes before the start
    // ends.
    hasConsole ||= spawnSync('xdotool', ['search', '--onlyvisible', '--class', 'conhost']).status === 0
    return !isStarting()
  }, START_MS)
  return hasConsole
}

test('Windows opens links with Kestova and starts it at the next login, without a console window', async () => {
  const state = randomUUID()
  // The random state makes this start recognisable among all processes. The escaped space and the
  // `&` have to survive the command line, because the link is later compared as a whole.
  const link = `kestova-desktop://callback?code=a%20b&state=${state}`
  const forLinks = await commandIn(String.raw`Software\Classes\kestova-desktop\shell\open\command`)
  expect(forLinks.at(-1)).toBe('%1')
  // Puts the link in place of `%1`, as Windows does when it opens one.
  expect(await runUnseen([...forLinks.slice(0, -1), link], state)).toBe(false)
  expect(await kestova.ask(signIn.drainPendingCallback)).toBe(link)

  const atLogin = await commandIn(String.raw`Software\Microsoft\Windows\CurrentVersion\Run`)
  expect(atLogin.at(-1)).toMatch(/\\start-at-login\.js$/)
  // The registry's command prints no Japanese names, so the path isn't taken from there.
  const script = toWindows(join(kestova.home, 'AppData', 'Roaming', 'Kestova', 'start-at-login.js'))
  expect(await runUnseen([...atLogin.slice(0, -1), script], '--hidden')).toBe(false)
})

test('Windows tells whether its user allows programs to use the camera', async () => {
  const privacy = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\CapabilityAccessManager\ConsentStore\webcam`
  for (const [choice = '', state] of [
    ['Allow', 'granted'],
    ['Deny', 'denied'],
  ]) {
    // `/f` overwrites without a question, so the second round can replace the first choice. The
    // program keeps running between the two, so its answer has to follow the registry.
    await runOnWindows('reg', ['add', privacy, '/v', 'Value', '/d', choice, '/f'])
    expect(await kestova.ask(settings.getCameraAccess)).toEqual({ state, canPrompt: false })
  }
})

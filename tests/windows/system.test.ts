import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { settings } from '../../shared/bridge/settings.ts'
import { signIn } from '../../shared/bridge/sign-in.ts'
import { holdOpen, runOnWindows } from './wine.ts'
import { startOnWindows, type WindowsKestova } from './windows-kestova.ts'

const SCAN_MS = 100

let kestova: WindowsKestova
beforeAll(async () => {
  kestova = await startOnWindows()
})
afterAll(() => kestova?.stop())

test('Windows keeps the tokens of a sign-in for the next start, unreadable to others', async () => {
  const tokens = { accessToken: 'an access token', refreshToken: 'a refresh token' }
  await kestova.ask(signIn.storeDesktopTokens, tokens)
  await kestova.restart()
  expect(await kestova.ask(signIn.readDesktopTokens)).toEqual(tokens)
  const stored = readFileSync(join(kestova.home, 'AppData', 'Roaming', 'Kestova', 'kestova-auth.bin'))
  expect(stored.includes('token')).toBe(false)
})

test('new tokens are kept, and old ones forgotten, though a virus scanner reads their file just then', async () => {
  const file = join(kestova.home, 'AppData', 'Roaming', 'Kestova', 'kestova-auth.bin')
  const whileScanned = async (action: () => Promise<void>) => {
    const release = await holdOpen(file)
    await Promise.all([action(), delay(SCAN_MS).then(release)])
  }
  const tokens = { accessToken: 'a newer token', refreshToken: 'a newer refresh token' }
  await whileScanned(() => kestova.ask(signIn.storeDesktopTokens, tokens))
  expect(await kestova.ask(signIn.readDesktopTokens)).toEqual(tokens)
  await whileScanned(() => kestova.ask(signIn.clearDesktopTokens))
  expect(existsSync(file)).toBe(false)
})

test('a link reaches the program that runs', async () => {
  const link = 'kestova-desktop://callback?code=a%20b&state=1'
  expect(await kestova.startAgain(link)).toBe(0)
  expect(await kestova.ask(signIn.drainPendingCallback)).toBe(link)
})

test.each([
  ['opens its links', String.raw`Software\Classes\kestova-desktop\shell\open\command`, ' "%1"'],
  ['starts it at the next login', String.raw`Software\Microsoft\Windows\CurrentVersion\Run`, ' "--hidden"'],
])('Windows %s', async (_what, key, ending) => {
  await vi.waitFor(async () => {
    const entries = await runOnWindows('reg', ['query', `HKCU\\${key}`])
    expect(entries).toMatch(/"[A-Z]:\\.*\\node\.exe" "[A-Z]:\\.*\\scripts\\start\.mjs"/)
    expect(entries).toContain(`start.mjs"${ending}\n`)
  })
})

test('Windows says whether its user lets programs use the camera', async () => {
  const privacy = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\CapabilityAccessManager\ConsentStore\webcam`
  for (const [choice = '', state] of [
    ['Allow', 'granted'],
    ['Deny', 'denied'],
  ]) {
    await runOnWindows('reg', ['add', privacy, '/v', 'Value', '/d', choice, '/f'])
    expect(await kestova.ask(settings.getCameraAccess)).toEqual({ state, canPrompt: false })
  }
})

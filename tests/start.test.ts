import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Kestova, startKestova } from './kestova.ts'
import { signIn } from './sign-in.ts'

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova()
})
afterAll(() => kestova?.stop())

test('a second start hands its link over and ends', async () => {
  expect(await kestova.startAgain('kestova-desktop://clips')).toBe(0)
  await kestova.page.waitForURL((url) => url.pathname === '/content' && url.searchParams.get('tab') === 'clips')
})

test('the player stays signed in over a restart', async () => {
  await signIn(kestova, 'email|player-mirelle')
  await kestova.restart()
  const tokens = await kestova.page.evaluate(() => electronAPI.readDesktopTokens())
  expect(tokens?.accessToken).toBeTruthy()
})

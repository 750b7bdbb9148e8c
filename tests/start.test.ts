/*
 * Follows one program from a guest's start through signing in and restarting to being signed out,
 * then checks what its page can reach. The tests share that program and run in the order written.
 * Within the second, the order matters too: the tokens have to be stored before they can be made
 * to expire.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Kestova, startKestova } from './kestova.ts'
import { signIn } from './sign-in.ts'

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova()
})
afterAll(() => kestova?.stop())

const storedTokens = () => kestova.page.evaluate(() => electronAPI.readDesktopTokens())

test('a second start hands its link to the running program and ends', async () => {
  expect(await kestova.startAgain('kestova-desktop://clips')).toBe(0)
  await kestova.page.waitForURL((url) => url.pathname === '/content' && url.searchParams.get('tab') === 'clips')
})

test('a guest signs in through the browser, gets the wanted page, and stays signed in', async () => {
  await signIn(kestova)
  const wish = (await kestova.view()).opened.findLast((address) => address.includes('/identity/authorize')) ?? ''
  const { state, code_challenge_method: method } = Object.fromEntries(new URL(wish).searchParams)
  // The request carries a state of 32 characters and a hashed challenge, as PKCE has it, so the
  // returning link can be tied to the request that this program made.
  expect([state?.length, method]).toEqual([32, 'S256'])

  await kestova.restart()
  const { accessToken = '' } = (await storedTokens()) ?? {}
  expect(accessToken).not.toBe('')
  // Read as latin1, each byte becomes one character, so a token lying in the binary file as plain
  // text would be found.
  const stored = readFileSync(join(kestova.userData, 'kestova-auth.bin'), 'latin1')
  expect(stored).not.toContain(accessToken.slice(0, 20))

  await kestova.restart({
    async meanwhile() {
      await kestova.control('expire-tokens', { refreshTokens: true })
      // The notice closes by itself, so the answer is delayed until the test looks for it.
      await kestova.control('disturb', { route: 'POST /identity/oauth/token', delayMs: 60_000 })
    },
  })
  // The wait starts before `calm` releases the delayed answer. Started afterwards, it could miss
  // the notice.
  const told = kestova.page.getByText("You've been signed out. Sign in again to post.").waitFor()
  await kestova.control('calm', {})
  await told
  expect(await storedTokens()).toBeUndefined()
})

test('the page can reach nothing but the bridge', async () => {
  // The function runs inside the page, so it can use nothing from this test's scope. Attempts that
  // succeed are listed by name, and failures are swallowed because they are what is expected.
  const reached = await kestova.page.evaluate(async () => {
    const tries = {
      file: () => fetch('file:///etc/passwd'),
      outside: () => fetch('https://example.com/', { mode: 'no-cors' }),
      // A direct connection that avoids the proxy. If the browser forbids it, it offers no address.
      directLine: () =>
        new Promise<void>((found, none) => {
          // The first event decides, since a promise settles only once. An event without an
          // address, such as the one that ends the search, counts as forbidden.
          const line = new RTCPeerConnection()
          line.addEventListener('icecandidate', ({ candidate }) => (candidate?.candidate ? found() : none()))
          line.createDataChannel('')
          void line.setLocalDescription()
        }),
      escape: async () => {
        // With the slashes encoded, the browser does not resolve the `..` parts itself, so they
        // are still in the path it requests.
        const text = await (await fetch('/..%2f..%2fpackage.json')).text()
        if (!text.includes('"scripts"')) throw new Error('held inside')
      },
      frame: async () => {
        const frame = document.body.appendChild(document.createElement('iframe'))
        if (!(frame.contentWindow && 'electronAPI' in frame.contentWindow)) throw new Error('no bridge')
      },
    }
    const open: string[] = []
    for (const [name, attempt] of Object.entries(tries))
      await attempt().then(
        () => open.push(name),
        () => {},
      )
    return [...open, ...['process', 'require'].filter((name) => name in globalThis)]
  })
  expect(reached).toEqual([])
})

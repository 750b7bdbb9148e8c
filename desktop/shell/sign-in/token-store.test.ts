import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Secrets } from '../../runtime/runtime.ts'
import { accountKeyOf, createTokenStore } from './token-store.ts'

// The real functions keep working but can be replaced one by one, which the test with the held
// file needs for `rmSync`.
vi.mock('node:fs', { spy: true })

let folder: string
let warnings: string[]
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'kestova-tokens-'))
  warnings = []
  vi.spyOn(console, 'warn').mockImplementation((line: string) => void warnings.push(line))
})
afterEach(() => {
  rmSync(folder, { recursive: true, force: true })
  vi.restoreAllMocks()
})

/**
 * Applying it twice gives the bytes back, so the same function encrypts and decrypts.
 */
const flip = (bytes: Uint8Array) => bytes.map((byte) => byte ^ 0x5a)
const secrets = (available = true): Secrets => ({
  prepare: async () => {},
  isAvailable: () => available,
  encrypt: (text) => flip(new TextEncoder().encode(text)),
  decrypt: (data) => (available ? new TextDecoder().decode(flip(data)) : undefined),
})
const tokens = { accessToken: 'a.b.c', refreshToken: 'r' }
/**
 * A new store on the same folder holds nothing in memory, so what it answers comes from the disk.
 */
const open = () => createTokenStore({ folder, secrets: secrets() })

test('tokens survive a restart, unreadable to others', () => {
  expect(open().store(tokens)).toBe(true)
  expect(open().read()).toEqual(tokens)
  expect(readFileSync(join(folder, 'kestova-auth.bin'), 'latin1')).not.toContain('a.b.c')
})

test('a machine that cannot encrypt keeps nothing and reads nothing', () => {
  open().store(tokens)
  const store = createTokenStore({ folder, secrets: secrets(false) })
  expect(store.accessToken()).toBeUndefined()
  // Clearing needs no encryption: the file of the first store must go here, or the folder would
  // not be empty below.
  store.clear()
  expect(store.store(tokens)).toBe(false)
  expect(readdirSync(folder)).toEqual([])
  expect(warnings).toEqual([expect.stringMatching(/^\[auth\].*tokens/)])
})

test('who signs out while another program holds the file stays signed out, until the next sign-in', async () => {
  const store = open()
  store.store(tokens)
  // From here on deleting fails, as it does when another program has the file open.
  vi.mocked(rmSync).mockImplementation(() => {
    throw Object.assign(new Error('held'), { code: 'EBUSY' })
  })
  store.clear()
  // The store at hand and a newly opened one must agree, so the sign-out has to outlast the memory
  // of the first.
  expect([store.accessToken(), open().accessToken()]).toEqual([undefined, undefined])
  store.store(tokens)
  expect(open().read()).toEqual(tokens)
  store.clear()
  vi.mocked(rmSync).mockRestore()
  // Deleting works again, and opening the store finishes the removal that failed before.
  await open().open()
  expect(readdirSync(folder)).toEqual([])
})

test('a tampered file reads as signed out', () => {
  writeFileSync(join(folder, 'kestova-auth.bin'), 'rubbish')
  // The damaged content leads to undefined and one warning, not to an exception.
  expect(open().read()).toBeUndefined()
  expect(warnings).toEqual(['[auth] failed to read stored tokens'])
})

/**
 * Three parts with a JSON payload in the middle, in the form of a JWT; the outer parts are mere
 * filler.
 */
const tokenWith = (payload: object) => `x.${Buffer.from(JSON.stringify(payload)).toString('base64url')}.y`

test('a session outlives its tokens, and ends with another player', () => {
  const store = createTokenStore({ folder, secrets: secrets() })
  // The number makes two tokens of the same player differ, so that a renewal can be told from a
  // change of player.
  const signIn = (sub: string, token: number) =>
    store.store({ accessToken: tokenWith({ sub, token }), refreshToken: '' })
  signIn('ada', 1)
  const ada = store.session()
  signIn('ada', 2)
  expect(ada.aborted).toBe(false)
  signIn('grace', 1)
  const grace = store.session()
  // The signal of ada survived her second token and ends with the first token of grace.
  expect([ada.aborted, grace.aborted]).toEqual([true, false])
  store.clear()
  expect(grace.aborted).toBe(true)
})

test('a refused token is renewed once for all who wait for another', async () => {
  const askForTokens = vi.fn<() => void>()
  const store = createTokenStore({ folder, secrets: secrets(), askForTokens })
  store.store(tokens)
  // Both calls name the same refused token before a new one is there, so they share one request.
  const waiting = [store.renewed('a.b.c'), store.renewed('a.b.c')]
  store.store({ accessToken: 'next', refreshToken: 'r' })
  // The third call comes after the new token: 'next' already differs from the refused one, so it
  // is answered without asking again.
  expect(await Promise.all([...waiting, store.renewed('a.b.c')])).toEqual(['next', 'next', 'next'])
  expect(askForTokens).toHaveBeenCalledTimes(1)
})

// A key needs a payload that can be read and has a `sub`; otherwise the answer is undefined and
// nothing is thrown.
test.each([
  ['a readable token', tokenWith({ sub: 'abc' }), 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad'],
  ['no subject', tokenWith({ name: 'abc' }), undefined],
  ['an opaque token', 'opaque', undefined],
  ['rubbish in three parts', 'a.b.c', undefined],
])('the account key of %s', (_, token, key) => expect(accountKeyOf(token)).toBe(key))

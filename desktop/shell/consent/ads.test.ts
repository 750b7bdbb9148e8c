/*
 * Checks the consent notice and the handling of e-mail hashes against a fake platform and fake
 * windows that write down what they are asked to do. The notice is driven as a player would drive
 * it: wait until it is open, choose, close it, then compare the opened settings with the stored
 * answer.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { PlatformAds } from '../../platform/game-platform.ts'
import type { AppWindow, WindowOptions } from '../../runtime/runtime.ts'
import { createAdConsent } from './ad-consent.ts'
import { createAds } from './ads.ts'

afterEach(() => vi.restoreAllMocks())

function createPlatformAds({ isRequired = true } = {}) {
  const hashes: unknown[] = []
  const opened: unknown[] = []
  const platform: PlatformAds = {
    isCMPRequired: async () => isRequired,
    openAdPrivacySettingsWindow: async (options) => void opened.push(options?.tab ?? 'settings'),
    generateUserEmailHashes: (email) => `hash of ${email}`,
    setUserEmailHashes: (hash) => void hashes.push(hash),
  }
  return { platform, hashes, opened }
}

/** A window that closes when it is told to. */
function createWindows() {
  const opened: WindowOptions[] = []
  const closers: (() => void)[] = []
  const window = {
    on: (event: string, listener: () => void) => event === 'closed' && closers.push(listener),
    // `splice(0)` empties the list before the listeners run, so closing a second time does
    // nothing.
    close: async () => closers.splice(0).forEach((closed) => closed()),
  } as unknown as AppWindow
  const windows = {
    displays: async () => [],
    open(options: WindowOptions) {
      opened.push(options)
      return window
    },
  }
  return { windows, opened, window }
}

// Each row holds the choice, the settings tabs it opens, and the stored answer. For 'vendors' that
// answer is undefined, because the player then closes the notice without deciding.
test.each([
  ['accept', [], true],
  ['manage', ['settings'], true],
  ['vendors', ['vendors'], undefined],
] as const)('the consent notice: %s', async (choice, settingsOpened, answered) => {
  const { platform, opened } = createPlatformAds()
  const { windows, window } = createWindows()
  const stored: { cmpFirstLayerAnswered?: boolean | undefined } = {}
  const settings = {
    get: () => stored.cmpFirstLayerAnswered as never,
    write: async (patch: object) => void Object.assign(stored, patch),
  }
  const consent = createAdConsent({ platform, windows, settings })
  const settled = consent.offer()
  // The window opens only after offer() has awaited the platform and the displays, so the handlers
  // cannot be called at once.
  await vi.waitUntil(() => consent.isOpen)
  await consent.handlers[choice]()
  expect(consent.isOpen).toBe(choice === 'vendors')
  // Plays the player's closing after 'vendors'. After the other choices the window has closed
  // already.
  await window.close()
  await settled
  expect([opened, stored.cmpFirstLayerAnswered]).toEqual([settingsOpened, answered])
})

test('nobody is asked where the law does not want it', async () => {
  const { windows, opened } = createWindows()
  const write = vi.fn<() => Promise<void>>()
  const { platform } = createPlatformAds({ isRequired: false })
  await createAdConsent({ platform, windows, settings: { get: () => undefined as never, write } }).offer()
  expect([opened.length, write.mock.calls.length]).toEqual([0, 0])
})

test('ads get the hash of the tidy address, and nothing once the player objects', () => {
  const { platform, hashes } = createPlatformAds()
  let isTargetingAllowed = true
  const { handlers } = createAds({ platform, isTargetingAllowed: () => isTargetingAllowed })
  // The first address is trimmed, lowercased and hashed, the blank one clears the hashes, and the
  // number is ignored. With the refused address below, that makes three entries from four calls.
  for (const email of [' Ada@Example.COM ', '   ', 7 as never]) void handlers.setUserEmail(email)
  isTargetingAllowed = false
  void handlers.setUserEmail('ada@example.com')
  expect(hashes).toEqual(['hash of ada@example.com', undefined, undefined])

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  isTargetingAllowed = true
  // The error message contains the address, so the expected warning shows that only the error's
  // name reaches the log.
  platform.generateUserEmailHashes = (email) => {
    throw new TypeError(`cannot hash ${email}`)
  }
  void handlers.setUserEmail('ada@example.com')
  expect(warn.mock.calls).toEqual([['[ads] failed to set the user email hashes:', 'TypeError']])
})

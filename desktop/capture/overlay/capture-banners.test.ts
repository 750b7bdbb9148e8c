/*
 * Checks when a banner's chime is silenced and how long a banner counts as opening. A fake overlay
 * accepts every banner and records its query, so the desktop banner is never needed. Whether two
 * `show()` calls are awaited in turn or overlap is what separates the cases.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { expect, test } from 'vitest'
import type { BannerQuery } from './banner-query.ts'
import { type BannerSettings, createCaptureBanners } from './capture-banners.ts'

// An undefined chime means that the sound plays. Each banner is shown completely before the next,
// so none inherits a chime.
test.each([
  ['sounds', ['autoClip'], [undefined, 'off']],
  ['is silent when the player has muted it', ['clipSaved', 'autoClip'], ['off', 'off']],
])('the chime for a saved clip %s', async (_, muted, chimes) => {
  const { shown, show } = createBanners(muted)
  await show({ mode: 'clip-taken' })
  await show({ mode: 'auto-clip' })
  expect(shown.map((query) => query.chime)).toEqual(chimes)
})

test('the chime for a saved clip is played by the silent banner that takes its place at once', async () => {
  const { shown, show } = createBanners(['autoClip'])
  // The second call starts while the first is still unheard, so it plays the chime although
  // `autoClip` is muted.
  await Promise.all([show({ mode: 'clip-taken' }), show({ mode: 'auto-clip' })])
  expect(shown.map((query) => query.chime)).toEqual([undefined, undefined])
})

test('a banner is opening until it is shown, also when an earlier one has ended meanwhile', async () => {
  // The first banner finishes at once and the second after 50 ms, so the first one's end must not
  // clear the state.
  const { show, isOpening } = createBanners([], ({ mode }) => delay(mode === 'auto-clip' ? 50 : 0))
  const [first, last] = [show({ mode: 'clip-taken' }), show({ mode: 'auto-clip' })]
  await first
  expect(isOpening()).toBe(true)
  await last
  expect(isOpening()).toBe(false)
})

function createBanners(muted: readonly string[], whenShown = async (_query: BannerQuery) => {}) {
  const shown: BannerQuery[] = []
  const { show, isOpening } = createCaptureBanners({
    windows: { open: () => expect.unreachable(), displays: async () => [] },
    overlay: () => ({
      isGameInjected: () => true,
      async showBanner(query) {
        shown.push(query)
        await whenShown(query)
        return 'shown'
      },
      closeBanner: () => false,
    }),
    settings: { get: () => muted } as unknown as BannerSettings,
    labelsOf: () => ({ hotkey: '', pad: '' }),
    findPlayer: () => expect.unreachable(),
  })
  return { shown, show, isOpening }
}

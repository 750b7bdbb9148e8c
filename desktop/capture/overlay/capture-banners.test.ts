import { expect, test } from 'vitest'
import type { BannerQuery } from './banner-query.ts'
import { type BannerSettings, createCaptureBanners } from './capture-banners.ts'

test.each([
  ['sounds', ['autoClip'], undefined],
  ['is silent when the player has muted it', ['clipSaved'], 'off'],
])('the chime for a saved clip %s', async (_, muted, chime) => {
  const shown: BannerQuery[] = []
  const banners = createCaptureBanners({
    windows: { open: () => expect.unreachable(), displays: async () => [] },
    overlay: () => ({
      isGameInjected: () => true,
      showBanner: async (query) => (shown.push(query), 'shown'),
      closeBanner: () => false,
    }),
    settings: { get: () => muted } as unknown as BannerSettings,
    labelsOf: () => ({ hotkey: '', pad: '' }),
    findPlayer: () => expect.unreachable(),
  })
  await banners.show({ mode: 'clip-taken' })
  expect(shown.map((query) => query.chime)).toEqual([chime])
})

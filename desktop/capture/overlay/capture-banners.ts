import { setTimeout as delay } from 'node:timers/promises'
import type { CaptureSound } from '../../../shared/bridge/settings.ts'
import type { Windows } from '../../runtime/runtime.ts'
import type { BannerQuery } from './banner-query.ts'
import { createDesktopBanner } from './desktop-banner.ts'
import type { OverlayService } from './overlay-service.ts'
import type { FindPlayer } from './player-screen.ts'

/** How long a closed banner may still be visible in the game's picture. */
const BANNER_GONE_MS = 150
const LONGEST_OPENING_MS = 4_000

export interface BannerSettings {
  get(name: 'clippingEnabled' | 'showInGameBanner' | 'inGameBannerPersist'): boolean
  get(name: 'mutedCaptureSounds'): readonly CaptureSound[] | undefined
}

/** The names of a capture's keys and controller buttons; empty when it has none. */
export interface HotkeyLabels {
  hotkey: string
  pad: string
}

/** The strip at the game's left edge that says what was captured. */
export interface CaptureBanners {
  show(query: BannerQuery): Promise<void>
  /** Reminds the player of the capture keys. */
  showHotkeyHint(): void
  /** Tells the player that there are no automatic clips in practice. */
  showAutoClipOff(): void
  /** The player has switched this sound off. */
  isMuted(sound: CaptureSound): boolean
  /** Runs a task while no banner is shown, so that none gets into the picture. */
  withoutBanners<T>(task: () => Promise<T>): Promise<T>
  /**
   * A banner is opening. It may take the focus from the game for a moment, which doesn't mean that the player has left.
   */
  isOpening(): boolean
  /** True when one was open. */
  close(): boolean
}

const sounds: { readonly [Mode in NonNullable<BannerQuery['mode']>]?: CaptureSound } = {
  'clip-taken': 'clipSaved',
  'auto-clip': 'autoClip',
  'snip-taken': 'screenshotSaved',
}

/** Leaves out empty fields. */
const filled = (query: Record<string, string>): BannerQuery =>
  Object.fromEntries(Object.entries(query).filter(([, text]) => text !== ''))

export function createCaptureBanners(options: {
  windows: Pick<Windows, 'open' | 'displays'>
  overlay: () => Pick<OverlayService, 'isGameInjected' | 'showBanner' | 'closeBanner'> | undefined
  settings: BannerSettings
  labelsOf: (action: 'clip' | 'capture' | 'quickSnip') => HotkeyLabels
  findPlayer: FindPlayer
}): CaptureBanners {
  const { overlay, settings, labelsOf } = options
  const desktop = createDesktopBanner(options.windows, options.findPlayer)
  let picturesBeingTaken = 0
  let bannersOpening = 0
  let openingUntilMs = 0
  /** Until it is shown, another banner may take its place. */
  let unheard: BannerQuery | undefined

  const isMuted = (sound: CaptureSound) => settings.get('mutedCaptureSounds')?.includes(sound) ?? false

  async function show(query: BannerQuery) {
    if (picturesBeingTaken > 0) return
    const sound = query.mode && sounds[query.mode]
    // A banner that takes the place of one whose chime was not heard yet plays it instead.
    const isSilent = sound !== undefined && isMuted(sound) && !unheard
    const heard: BannerQuery = isSilent ? { ...query, chime: 'off' } : query
    if (sound && !isSilent) unheard = heard
    const inGame = overlay()
    bannersOpening += 1
    openingUntilMs = performance.now() + LONGEST_OPENING_MS
    try {
      if (inGame?.isGameInjected()) {
        desktop.close()
        const outcome = await inGame.showBanner(heard).catch(() => 'unavailable' as const)
        if (outcome !== 'unavailable' || picturesBeingTaken > 0) return
      }
      await desktop.show(heard)
    } catch (error) {
      console.warn('[banner] could not be shown', error)
    } finally {
      bannersOpening -= 1
      if (unheard === heard) unheard = undefined
    }
  }

  function close() {
    const wasOnDesktop = desktop.close()
    return overlay()?.closeBanner() || wasOnDesktop
  }

  const clipKey = () => (settings.get('clippingEnabled') ? labelsOf('clip') : { hotkey: '', pad: '' })

  return {
    show,
    showHotkeyHint() {
      if (!settings.get('showInGameBanner')) return
      const [clip, snip, quickSnip] = [clipKey(), labelsOf('capture'), labelsOf('quickSnip')]
      void show(
        filled({
          hotkey: clip.hotkey,
          hotkeyPad: clip.hotkey && clip.pad,
          snip: snip.hotkey,
          snipPad: snip.pad,
          quickSnip: quickSnip.hotkey,
          quickSnipPad: quickSnip.pad,
          persist: settings.get('inGameBannerPersist') ? '1' : '',
        }),
      )
    },
    showAutoClipOff() {
      // A banner that stays would be covered by this one.
      if (!settings.get('showInGameBanner') || settings.get('inGameBannerPersist')) return
      void show({ mode: 'auto-clip-off', ...filled({ hotkey: clipKey().hotkey }) })
    },
    isMuted,
    isOpening: () => bannersOpening > 0 && performance.now() < openingUntilMs,
    async withoutBanners(task) {
      picturesBeingTaken += 1
      try {
        if (close()) await delay(BANNER_GONE_MS)
        return await task()
      } finally {
        picturesBeingTaken -= 1
      }
    },
    close,
  }
}

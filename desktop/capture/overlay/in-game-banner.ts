/*
 * Draws the banner in a window of the game overlay and tells the caller how that ended. Each
 * `show` closes the banner before it, creates a window, loads the page and starts the closing
 * timer unless the query says to persist. Because creating and loading both take time, `show`
 * keeps the value of `asked` from its start and compares it after the waits; `close` raises that
 * number, which cancels a `show` still on its way.
 */
import { BANNER_SIZE } from '../../../shared/banner-shape.ts'
import type { OverlayPackage, OverlayWindow } from '../../platform/game-platform.ts'
import { BANNER_MS, type BannerQuery } from './banner-query.ts'

const USUAL_GAME_HEIGHT = 1080

/**
 * `cancelled` means that a newer `show` or a `close` came in between, `unavailable` that creating
 * or loading the window failed.
 */
export type BannerOutcome = 'shown' | 'cancelled' | 'unavailable'

/** The banner as a window of the overlay, drawn into the game itself. */
export interface InGameBanner {
  show(overlay: OverlayPackage, query: BannerQuery): Promise<BannerOutcome>
  /** True when one was open. */
  close(): boolean
}

interface OpenBanner {
  window: OverlayWindow
  /**
   * Set by the window's own `closed` event, so that `closeThis` doesn't close a window that is
   * already gone.
   */
  isClosed: boolean
}

export function createInGameBanner({ page, developerTools }: { page: string; developerTools: boolean }): InGameBanner {
  let open: OpenBanner | undefined
  let timer: NodeJS.Timeout | undefined
  let asked = 0
  let windowsMade = 0

  function closeThis(banner: OpenBanner | undefined) {
    if (!banner) return
    if (open === banner) open = undefined
    if (!banner.isClosed) banner.window.close()
  }

  function close() {
    asked += 1
    clearTimeout(timer)
    // Read first, because `closeThis` clears `open`.
    const wasOpen = open !== undefined
    closeThis(open)
    return wasOpen
  }

  async function makeWindow(overlay: OverlayPackage) {
    const { width, height } = BANNER_SIZE
    const gameHeight = overlay.getActiveGameInfo()?.gameWindowInfo?.size?.height ?? USUAL_GAME_HEIGHT
    // Raised before the wait, so that two calls under way at once still get different window
    // names.
    windowsMade += 1
    const { window } = await overlay.createWindow({
      name: `kestova-banner-${windowsMade}`,
      width,
      height,
      x: 0,
      y: Math.max(0, Math.round((gameHeight - height) / 2)),
      show: true,
      transparent: true,
      frame: false,
      resizable: false,
      skipTaskbar: true,
      focusable: false,
      backgroundColor: '#00000000',
      passthrough: 'passThrough',
      zOrder: 'topMost',
      webPreferences: {
        contextIsolation: true,
        nodeIntegration: false,
        devTools: developerTools,
        autoplayPolicy: 'no-user-gesture-required',
      },
    })
    return window
  }

  async function show(overlay: OverlayPackage, query: BannerQuery): Promise<BannerOutcome> {
    close()
    const turn = asked
    // Declared outside the `try` so that the `catch` can close a window whose page failed; it
    // stays undefined if no window was created.
    let made: OpenBanner | undefined
    try {
      const banner: OpenBanner = { window: await makeWindow(overlay), isClosed: false }
      made = banner
      banner.window.on('closed', () => {
        banner.isClosed = true
        if (open === banner) open = undefined
      })
      if (turn === asked) {
        // Set before the page loads, so that a `close` during loading reaches this window.
        open = banner
        await banner.window.loadFile(page, { query: { ...query } })
      }
      if (turn !== asked) {
        closeThis(banner)
        return 'cancelled'
      }
      banner.window.show()
      // Bound to this banner: should another be open when it fires, `closeThis` leaves that one in
      // place.
      if (query.persist !== '1') timer = setTimeout(closeThis, BANNER_MS, banner)
      console.log(`[overlay] injected banner shown (${query.mode ?? query.hotkey ?? 'banner'})`)
      return 'shown'
    } catch (error) {
      closeThis(made)
      // The page failed to load because its window was closed for another banner.
      if (turn !== asked) return 'cancelled'
      console.warn('[overlay] failed to show injected banner', error)
      return 'unavailable'
    }
  }

  return { show, close }
}

/*
 * Shows the banner as a separate desktop window, one at a time, against the left edge of the
 * player's screen. `show` closes the banner before it, waits for the screen and opens the window;
 * its promise ends once that window has loaded or gone. The calls share `open`, `timer` and
 * `asked`: `close` raises `asked`, and a `show` that finds it changed after the wait opens
 * nothing.
 */
import { BANNER_COLOR, BANNER_SIZE, bannerCells } from '../../../shared/banner-shape.ts'
import type { AppWindow, Windows } from '../../runtime/runtime.ts'
import { BANNER_MS, BANNER_PAGE, type BannerQuery } from './banner-query.ts'
import { openWindow } from './open-window.ts'
import { playerScreen, type FindPlayer } from './player-screen.ts'

/** The banner as a window of the desktop, for games that the overlay cannot draw into. */
export interface DesktopBanner {
  /** Ends once the banner is seen, or gone again. */
  show(query: BannerQuery): Promise<void>
  /** True when one was open. */
  close(): boolean
}

export function createDesktopBanner(
  windows: Pick<Windows, 'open' | 'displays'>,
  findPlayer: FindPlayer,
): DesktopBanner {
  let open: AppWindow | undefined
  let timer: NodeJS.Timeout | undefined
  let asked = 0

  function close() {
    asked += 1
    clearTimeout(timer)
    const closing = open
    open = undefined
    void closing?.close()
    return closing !== undefined
  }

  return {
    close,
    async show(query) {
      if (!query.mode && open) return
      close()
      // Read after `close`, which raises the number itself; a value read before it could not match
      // below.
      const turn = asked
      const screen = await playerScreen(windows, findPlayer)
      if (turn !== asked) return

      const { width, height } = BANNER_SIZE
      // Without a screen the area is as high as the banner, so the window lands at 0, 0. In a work
      // area that starts at y 40 and is 600 higher than the banner, y becomes 40 + 300 = 340.
      const area = screen?.workArea ?? { x: 0, y: 0, height }
      const closeThis = (window: AppWindow) => void (open === window && close())
      await new Promise<void>((arrived) => {
        open = openWindow(
          windows,
          {
            name: 'capture-banner',
            path: `/pages/${BANNER_PAGE}?${new URLSearchParams({ ...query, cut: '1' })}`,
            width,
            height,
            x: area.x,
            y: area.y + Math.max(0, Math.round((area.height - height) / 2)),
            frameless: true,
            transparent: true,
            shape: bannerCells,
            passThrough: true,
            backgroundColor: BANNER_COLOR,
            alwaysOnTop: true,
            focusable: false,
            skipTaskbar: true,
          },
          {
            onGone(window) {
              closeThis(window)
              arrived()
            },
            onLoaded(window) {
              arrived()
              // A window that was replaced while it loaded must not come to the front, nor touch
              // the timer, which may belong to its successor.
              if (open !== window) return
              void window.raise()
              clearTimeout(timer)
              if (query.persist !== '1') timer = setTimeout(closeThis, BANNER_MS, window)
            },
          },
        )
      })
    },
  }
}

import type { DesktopWindows } from '../desktop.ts'
import { browserFrames } from '../browser-frames.ts'
import type { WindowFrames } from '../window-frame.ts'

/** Windows keep the browser's frame, but none takes the keyboard along that is not meant to. */
export const createWin32Frames = (windows: DesktopWindows): WindowFrames => ({
  ...browserFrames,
  async holdFocus() {
    const held = await windows.foreground()
    return async () => {
      const window = held && (await windows.read(held.id))
      if (window && !window.minimized && (await windows.foreground())?.id !== window.id) await windows.focus(window.id)
    }
  },
})

import type { WindowFrames } from './window-frame.ts'

/** For desktops where the browser's frames can't be changed. */
export const browserFrames: WindowFrames = {
  canTakeOff: false,
  dress: async () => undefined,
  holdFocus: async () => async () => {},
}

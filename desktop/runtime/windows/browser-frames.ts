import type { WindowFrames } from './window-frame.ts'

/** Windows keep what the browser gives them. */
export const browserFrames: WindowFrames = {
  canTakeOff: false,
  dress: async () => undefined,
  holdFocus: async () => async () => {},
}

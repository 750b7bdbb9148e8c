import { browserFrames } from '../browser-frames.ts'
import type { Desktop, Monitor } from '../desktop.ts'

/** The media tool grabs the desktop as one picture and measures it by itself. */
const wholeDesktop: Monitor = { name: 'desktop', left: 0, top: 0, width: 0, height: 0 }

export async function openDesktop(): Promise<Desktop> {
  return {
    windows: {
      list: async () => [],
      foreground: async () => undefined,
      read: async () => undefined,
      focus: async () => {},
      monitors: async () => [wholeDesktop],
      keepPicture: async () => undefined,
      mediaInput: () => ['-f', 'gdigrab', '-i', 'desktop'],
    },
    frames: browserFrames,
    close() {},
  }
}

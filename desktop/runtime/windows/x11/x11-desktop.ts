/*
 * Opens a single X11 connection and shares it between the window list and the frames; without one,
 * the browser's frames serve and closing does nothing.
 */
import { browserFrames } from '../browser-frames.ts'
import type { Desktop } from '../desktop.ts'
import { connectX11 } from './x11-connection.ts'
import { createX11Frames } from './x11-frames.ts'
import { createX11Windows } from './x11-windows.ts'

export async function openDesktop(): Promise<Desktop> {
  const x11 = await connectX11()
  return {
    windows: createX11Windows(x11),
    frames: x11 ? createX11Frames(x11) : browserFrames,
    close: () => x11?.close(),
  }
}

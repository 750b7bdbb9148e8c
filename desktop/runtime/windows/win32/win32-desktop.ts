import { browserFrames } from '../browser-frames.ts'
import type { Desktop } from '../desktop.ts'
import { createWin32Windows } from './win32-windows.ts'

export async function openDesktop(): Promise<Desktop> {
  // The media tool does not say that it can count real pixels; on a scaled screen Windows would show it a smaller one.
  process.env['__COMPAT_LAYER'] ??= 'HighDpiAware'
  return { windows: createWin32Windows(), frames: browserFrames, close() {} }
}

import type { Desktop } from '../desktop.ts'
import { createWin32Frames } from './win32-frames.ts'
import { createWin32Windows } from './win32-windows.ts'

export async function openDesktop(): Promise<Desktop> {
  // The media tool does not say that it can count real pixels; on a scaled screen Windows would show it a smaller one.
  process.env['__COMPAT_LAYER'] ??= 'HighDpiAware'
  const windows = createWin32Windows()
  return { windows, frames: createWin32Frames(windows), close() {} }
}

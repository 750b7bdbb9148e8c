/*
 * Joins windows and frames into one desktop; the frames read and focus through the same windows
 * object.
 */
import type { Desktop } from '../desktop.ts'
import { createWin32Frames } from './win32-frames.ts'
import { createWin32Windows } from './win32-windows.ts'

export async function openDesktop(): Promise<Desktop> {
  const windows = createWin32Windows()
  return { windows, frames: createWin32Frames(windows), close() {} }
}

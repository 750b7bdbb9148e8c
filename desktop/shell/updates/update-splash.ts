import type { Windows } from '../../runtime/runtime.ts'
import { placeOnPrimary } from '../window/place-window.ts'

const SIZE = { width: 380, height: 120 }
const TOP = 0.12
const SHOWN_MS = 4200

/** The switch with which an installer starts the new version. */
export const UPDATED_START = '--updated'

/** Shows for a moment that Kestova has been updated, without taking the focus. */
export async function showUpdateSplash(windows: Pick<Windows, 'open' | 'displays'>, version: string): Promise<void> {
  const splash = windows.open({
    name: 'update-splash',
    path: `/pages/update-splash.html?${new URLSearchParams({ version })}`,
    ...placeOnPrimary(await windows.displays(), SIZE, TOP),
    frameless: true,
    transparent: true,
    backgroundColor: '#0a0a0a',
    alwaysOnTop: true,
    focusable: false,
    passThrough: true,
    skipTaskbar: true,
  })
  splash.on('loaded', () => void setTimeout(() => void splash.close(), SHOWN_MS))
}

import type { AppWindow, WindowOptions, Windows } from '../../runtime/runtime.ts'

/**
 * Opens a small window. If its page fails to load, that is tried once more. `onGone` is called when the window has
 * closed, or never opened.
 */
export function openWindow(
  windows: Pick<Windows, 'open'>,
  options: WindowOptions,
  { onLoaded, onGone }: { onLoaded: (window: AppWindow) => void; onGone: (window: AppWindow) => void },
): AppWindow {
  const window = windows.open(options)
  let hasFailed = false
  window.on('loaded', () => onLoaded(window))
  window.on('closed', () => onGone(window))
  window.on('load-failed', ({ description }) => {
    console.warn(`[overlay] the page of ${options.name} did not load: ${description}`)
    if (hasFailed) onGone(window)
    else void window.load(options.path)
    hasFailed = true
  })
  return window
}

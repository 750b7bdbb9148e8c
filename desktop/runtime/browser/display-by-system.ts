/** What shows the browser's windows. */
interface Display {
  isThere(): Promise<boolean>
  /** What a browser has to be told there, at each of its starts. */
  browserFlags: readonly string[]
}

const displays: Partial<Record<NodeJS.Platform, Display>> = {
  linux: {
    isThere: async () => Boolean(process.env['DISPLAY'] || process.env['WAYLAND_DISPLAY']),
    browserFlags: ['--ozone-platform=x11', '--class=Kestova'],
  },
  win32: {
    // Signing out ends the browser. Windows would show an error if it were started again then.
    isThere: async () => !(await import('../windows/win32/user32.ts')).isSigningOut(),
    // A browser that starts itself anew, outside a compatibility layer or without administrator rights, loses its pipe.
    browserFlags: ['--edge-skip-compat-layer-relaunch', '--do-not-de-elevate'],
  },
}

export const display: Display = displays[process.platform] ?? { isThere: async () => true, browserFlags: [] }

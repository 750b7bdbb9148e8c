/** What shows the browser's windows. */
interface Display {
  isThere(): boolean
  /** What a browser has to be told for its windows there. */
  browserFlags: readonly string[]
}

const displays: Partial<Record<NodeJS.Platform, Display>> = {
  linux: {
    isThere: () => Boolean(process.env['DISPLAY'] || process.env['WAYLAND_DISPLAY']),
    browserFlags: ['--ozone-platform=x11', '--class=Kestova'],
  },
}

export const display: Display = displays[process.platform] ?? { isThere: () => true, browserFlags: [] }

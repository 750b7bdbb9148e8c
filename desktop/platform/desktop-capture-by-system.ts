/**
 * Whether this machine can capture games: Windows with the game platform, or any machine for which this repository's
 * own recorder, sidecars and event feed work.
 */
export const hasDesktopCapture = process.platform === 'win32' || process.platform === 'linux'

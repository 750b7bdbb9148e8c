/*
 * Runs stopServices on a full set of made-up steps, some instant, some late and some failing, and
 * checks who ends and when. Steps that end push their names to one shared list, while failures
 * show only as calls to the silenced console.warn.
 */
import { expect, test, vi } from 'vitest'
import { stopServices, type StopSteps } from './shutdown.ts'

test('one service that fails to stop holds up none of the others, and the platform goes last', async () => {
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const ended: string[] = []
  const end = (name: string) => () => void ended.push(name)
  const endLater =
    (name: string, ms = 5) =>
    async () => {
      await new Promise((wait) => setTimeout(wait, ms))
      ended.push(name)
    }
  const steps: StopSteps = {
    hotkeys: end('hotkeys'),
    gameMonitor: () => {
      throw new Error('gone already')
    },
    discord: end('discord'),
    nowPlaying: endLater('now playing'),
    packageWatchdog: end('watchdog'),
    gameEvents: end('game events'),
    overlay: end('overlay'),
    captureBanners: end('banners'),
    snipOverlay: end('snips'),
    facecam: end('facecam'),
    voiceClip: end('voice clip'),
    streams: end('streams'),
    obs: end('obs'),
    transcriptions: end('transcriptions'),
    library: end('library'),
    tray: end('tray'),
    sidecar: endLater('sidecar'),
    padMonitor: () => undefined,
    recorder: async () => {
      throw new Error('gone already')
    },
    mediaJobs: end('media jobs'),
    records: endLater('records', 50),
    platform: endLater('platform'),
  }
  await stopServices(steps)
  // gameMonitor throws and nowPlaying takes 5 ms, so the watchdog comes third here although it is
  // started fifth.
  expect(ended.slice(0, 3)).toEqual(['hotkeys', 'discord', 'watchdog'])
  // Of the 22 steps, three leave no name: gameMonitor and recorder throw, and padMonitor returns
  // undefined.
  expect(ended).toHaveLength(Object.keys(steps).length - 3)
  // The records take 50 ms and the platform 5, so a platform step started along with them would
  // not come last.
  expect(ended.at(-1)).toBe('platform')
  expect(warnings).toHaveBeenCalledTimes(2)
  warnings.mockRestore()
})

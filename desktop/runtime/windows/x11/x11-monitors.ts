/*
 * Lists the monitors by running `xdpyinfo` and reading its text, and remembers the answer for ten
 * seconds, counted from the asking.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { Monitor } from '../desktop.ts'

const LIST_TIMEOUT_MS = 4_000
/** Monitors seldom change, and the foreground is asked for every two seconds. */
const REMEMBER_MS = 10_000
const execute = promisify(execFile)

export function createMonitorList(): () => Promise<readonly Monitor[]> {
  let remembered: { atMs: number; monitors: Promise<readonly Monitor[]> } | undefined

  return () => {
    if (remembered && performance.now() - remembered.atMs < REMEMBER_MS) return remembered.monitors
    const monitors = askMonitors()
    // The promise itself is kept, so callers that come while `xdpyinfo` still runs share that run.
    remembered = { atMs: performance.now(), monitors }
    // A failure is forgotten, so the next caller asks again.
    monitors.catch(() => (remembered = undefined))
    return monitors
  }
}

async function askMonitors(): Promise<readonly Monitor[]> {
  const { stdout } = await execute('xdpyinfo', ['-ext', 'XINERAMA'], { timeout: LIST_TIMEOUT_MS })
  const heads = [...stdout.matchAll(/head #\d+: (\d+)x(\d+) @ (-?\d+),(-?\d+)/g)]
  const whole = /dimensions:\s+(\d+)x(\d+)/.exec(stdout)
  // Without Xinerama heads the whole screen is the one monitor: `dimensions: 2560x1440` has no
  // place, so left and top become 0.
  return (heads.length > 0 ? heads : whole ? [whole] : []).map(([, width, height, left = 0, top = 0], index) => ({
    name: `screen-${index}`,
    left: Number(left),
    top: Number(top),
    width: Number(width),
    height: Number(height),
    scale: 1,
  }))
}

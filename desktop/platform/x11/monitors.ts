/*
 * Lists the monitors by parsing what `xdpyinfo` prints, and picks the one a window lies on. The
 * list is kept as a promise, so calls made while a query runs share it.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const LIST_TIMEOUT_MS = 4_000
/** Monitors seldom change, and the foreground is asked for every two seconds. */
const REMEMBER_MS = 10_000
const execute = promisify(execFile)

export interface Monitor {
  /** "screen-0" is the primary one. */
  name: string
  left: number
  top: number
  width: number
  height: number
}

let remembered: { atMs: number; monitors: Promise<readonly Monitor[]> } | undefined

export function listMonitors(): Promise<readonly Monitor[]> {
  if (remembered && performance.now() - remembered.atMs < REMEMBER_MS) return remembered.monitors
  const monitors = askMonitors()
  remembered = { atMs: performance.now(), monitors }
  // A failed query is forgotten, so the next call asks again; the present caller still gets the
  // error.
  monitors.catch(() => (remembered = undefined))
  return monitors
}

async function askMonitors(): Promise<readonly Monitor[]> {
  const { stdout } = await execute('xdpyinfo', ['-ext', 'XINERAMA'], { timeout: LIST_TIMEOUT_MS })
  const heads = [...stdout.matchAll(/head #\d+: (\d+)x(\d+) @ (-?\d+),(-?\d+)/g)]
  const whole = /dimensions:\s+(\d+)x(\d+)/.exec(stdout)
  // Without separate heads the whole screen counts as one monitor, whose missing offsets become 0.
  // With neither, the list is empty.
  return (heads.length > 0 ? heads : whole ? [whole] : []).map(([, width, height, left = 0, top = 0], index) => ({
    name: `screen-${index}`,
    left: Number(left),
    top: Number(top),
    width: Number(width),
    height: Number(height),
  }))
}

/** The monitor that holds the middle of a window, else the first. */
export function monitorOf(window: Omit<Monitor, 'name'>, monitors: readonly Monitor[]): Monitor | undefined {
  // With two monitors 1920 wide side by side, a window at 1800 that is 400 wide has its middle at
  // 2000, on the second.
  const x = window.left + window.width / 2
  const y = window.top + window.height / 2
  const holds = ({ left, top, width, height }: Monitor) => x >= left && x < left + width && y >= top && y < top + height
  return monitors.find(holds) ?? monitors[0]
}

import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { startTestDesktop } from '../desktop/platform/test/test-desktop.ts'
import { startKestova, until } from './kestova.ts'

const SETTLE_MS = 10_000
const MEASURE_MS = 20_000
/** The kernel counts processor time in hundredths of a second. */
const KERNEL_TICK_MS = 10

const readKernel = (file: string) => {
  try {
    return readFileSync(`/proc/${file}`, 'utf8')
  } catch {
    return '' // the process has ended
  }
}
const threadsOf = (pid: string) => {
  try {
    return readdirSync(`/proc/${pid}/task`)
  } catch {
    return []
  }
}

/** The fields of a process's `stat` file after its name: state, parent and so on. */
function statOf(pid: string) {
  const stat = readKernel(`${pid}/stat`)
  return stat.slice(stat.lastIndexOf(')') + 2).split(' ')
}

/**
 * All processes of the program with this folder. Most of the browser's hide their environment, so they are found by
 * their parents.
 */
function programsIn(userData: string) {
  const pids = readdirSync('/proc').filter((name) => /^\d+$/.test(name))
  const parents = new Map(pids.map((pid) => [pid, statOf(pid)[1]]))
  const isOurs = (pid: string | undefined): boolean =>
    pid !== undefined && (readKernel(`${pid}/environ`).includes(userData) || isOurs(parents.get(pid)))
  return pids.filter(isOurs)
}

/** Their processor time so far, and how often each of their threads has been woken. */
function usedBy(userData: string) {
  let cpuMs = 0
  const wakeUps = new Map<string, number>()
  for (const pid of programsIn(userData)) {
    // Time in the program and in the kernel, then the same for child processes that have ended.
    for (const ticks of statOf(pid).slice(11, 15)) cpuMs += Number(ticks) * KERNEL_TICK_MS
    for (const thread of threadsOf(pid)) {
      const status = readKernel(`${pid}/task/${thread}/status`)
      wakeUps.set(thread, Number(/^voluntary_ctxt_switches:\s*(\d+)/m.exec(status)?.[1] ?? 0))
    }
  }
  return { cpuMs, wakeUps }
}

/** Measures what the whole program uses while it records the sample game at 720p30, with the feed open behind it. */
export async function measurePlay() {
  const desktop = await startTestDesktop({ width: 1280, height: 720 })
  const kestova = await startKestova({ service: { films: true } })
  try {
    desktop.run(process.execPath, '--import', 'tsx', 'desktop/platform/sample-game/sample-game.ts')
    await kestova.page.goto('http://kestova.localhost/feed')
    await until(
      async () => (await kestova.page.evaluate(() => electronAPI.getArmedGame())) ?? undefined,
      'the buffer to be armed',
    )
    execFileSync('wmctrl', ['-r', 'Kestova Sample Game', '-b', 'add,fullscreen'])
    // A page under remote control counts as visible, even behind a game. So it is disconnected.
    await kestova.page.context().browser()?.close()
    await sleep(SETTLE_MS)
    const before = usedBy(kestova.userData)
    await sleep(MEASURE_MS)
    const after = usedBy(kestova.userData)
    let wakeUps = 0
    for (const [thread, count] of after.wakeUps) wakeUps += count - (before.wakeUps.get(thread) ?? 0)
    return {
      cores: (after.cpuMs - before.cpuMs) / MEASURE_MS,
      wakeUpsPerSec: (wakeUps / MEASURE_MS) * 1000,
    }
  } finally {
    await kestova.stop()
    await desktop.close()
  }
}

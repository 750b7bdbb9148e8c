import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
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

/** Processor time and wake-ups so far of all programs that work in this folder. */
function usedBy(userData: string) {
  const pids = readdirSync('/proc').filter(
    (name) => /^\d+$/.test(name) && readKernel(`${name}/environ`).includes(userData),
  )
  let [cpuMs, wakeUps] = [0, 0]
  for (const pid of pids) {
    const stat = readKernel(`${pid}/stat`)
    const fields = stat.slice(stat.lastIndexOf(')') + 2).split(' ')
    cpuMs += ((Number(fields[11]) || 0) + (Number(fields[12]) || 0)) * KERNEL_TICK_MS
    for (const thread of threadsOf(pid))
      wakeUps += Number(/^voluntary_ctxt_switches:\s*(\d+)/m.exec(readKernel(`${pid}/task/${thread}/status`))?.[1] ?? 0)
  }
  return { cpuMs, wakeUps }
}

/** What the whole program takes beside the sample game, armed at 720p30, with the feed open behind it. */
export async function measurePlay() {
  const kestova = await startKestova({ service: { films: true } })
  const game = spawn(process.execPath, ['--import', 'tsx', 'desktop/platform/sample-game/sample-game.ts'])
  try {
    await kestova.page.goto('http://kestova.localhost/feed')
    await until(
      async () => (await kestova.page.evaluate(() => electronAPI.getArmedGame())) ?? undefined,
      'the buffer to be armed',
    )
    await sleep(SETTLE_MS)
    const before = usedBy(kestova.userData)
    await sleep(MEASURE_MS)
    const after = usedBy(kestova.userData)
    return {
      cores: (after.cpuMs - before.cpuMs) / MEASURE_MS,
      wakeUpsPerSec: ((after.wakeUps - before.wakeUps) / MEASURE_MS) * 1000,
    }
  } finally {
    game.kill()
    await once(game, 'exit')
    await kestova.stop()
  }
}

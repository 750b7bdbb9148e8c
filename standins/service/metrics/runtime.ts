import { readdirSync } from 'node:fs'
import { availableParallelism, hostname } from 'node:os'
import { getHeapStatistics } from 'node:v8'

const MB = 2 ** 20
/** The threads of a Node process, used where the system doesn't tell their number. */
const USUAL_THREADS = 11
const FULL_PERCENT = 85

function threadCount() {
  try {
    return readdirSync('/proc/self/task').length
  } catch {
    return USUAL_THREADS
  }
}

/** Measures how much memory and processor time this process uses. */
export function createRuntimeReader() {
  let last = { cpu: process.cpuUsage(), at: performance.now() }

  /** The share of all cores since the last call. */
  function cpuPercent() {
    const { user, system } = process.cpuUsage(last.cpu)
    const passedUs = (performance.now() - last.at) * 1000
    last = { cpu: process.cpuUsage(), at: performance.now() }
    return ((user + system) / (passedUs * availableParallelism())) * 100
  }

  return () => {
    const [used, max] = [process.memoryUsage().heapUsed, getHeapStatistics().heap_size_limit]
    const heapPercent = (used / max) * 100
    return {
      state: heapPercent > FULL_PERCENT ? 'WARN' : 'OK',
      instance: hostname(),
      heapUsedMb: used / MB,
      heapMaxMb: max / MB,
      heapPercent,
      cpuPercent: cpuPercent(),
      liveThreads: threadCount(),
      uptimeSeconds: process.uptime(),
    } as const
  }
}

import { readdirSync } from 'node:fs'
import { availableParallelism, hostname } from 'node:os'
import { getHeapStatistics } from 'node:v8'

const MB = 2 ** 20
/** Of a Node process that started none itself, where the system doesn't tell. */
const USUAL_THREADS = 11
const FULL_PERCENT = 85

function threadCount() {
  try {
    return readdirSync('/proc/self/task').length
  } catch {
    return USUAL_THREADS
  }
}

/** Reads what this process takes of the computer. */
export function createRuntimeReader() {
  let last = { cpu: process.cpuUsage(), at: performance.now() }

  /** Of all cores, since somebody asked last. */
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

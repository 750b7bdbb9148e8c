import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { ElevationState, RelaunchResult } from '../../../shared/bridge/shell.ts'
import { isRunning } from '../../processes/is-running.ts'
import { commandLine } from '../../runtime/system/registration.windows.ts'

const RELAUNCH_SWITCH = '--elevated-relaunch='
const PREDECESSOR_WAIT_MS = 10_000
const PREDECESSOR_POLL_MS = 100
const SCRIPT_DECLINED = 2

const run = promisify(execFile)
type ExitError = Error & { code?: number | string; stderr?: string }

/** Whether Kestova runs with administrator rights, and its restart with them, which some games need to be captured. */
export interface Elevation {
  state(): Promise<ElevationState>
  canRelaunch(state: ElevationState): boolean
  relaunch(): Promise<RelaunchResult>
}

/** In the script's own quotes nothing has a meaning but the quotes themselves, of which there are five. */
const quoted = (text: string) => `'${text.replace(/['\u2018\u2019\u201A\u201B]/g, '$&$&')}'`

/** Exits with 2 when the user refused, and with 1 for any other reason. */
const relaunchScript = ([program = '', ...args]: readonly string[]) => `
try { Start-Process -FilePath ${quoted(program)} -ArgumentList ${quoted(commandLine(args))} -Verb RunAs -ErrorAction Stop; exit 0 }
catch {
  $cause = $_.Exception
  while ($cause) { if ($cause.NativeErrorCode -eq 1223) { exit ${SCRIPT_DECLINED} }; $cause = $cause.InnerException }
  [Console]::Error.WriteLine($_.Exception.Message)
  exit 1
}`

export function createElevation(options: {
  packaged: boolean
  /** Starts the whole program again. */
  startCommand: readonly string[]
  /** Stops all services; the process ends right after. */
  beforeExit: () => Promise<void>
  releaseInstance: () => void
}): Elevation {
  const { packaged, startCommand, beforeExit, releaseInstance } = options
  const system32 = join(process.env['SystemRoot'] ?? process.env['windir'] ?? 'C:\\Windows', 'System32')
  let relaunching: Promise<RelaunchResult> | undefined

  async function state(): Promise<ElevationState> {
    if (process.platform !== 'win32') return 'unknown'
    try {
      await run(join(system32, 'fltmc.exe'), [], { windowsHide: true })
      return 'elevated'
    } catch (error) {
      return typeof (error as ExitError).code === 'number' ? 'standard' : 'unknown'
    }
  }

  const canRelaunch = (now: ElevationState) => process.platform === 'win32' && packaged && now === 'standard'

  async function startElevated(): Promise<RelaunchResult> {
    const shell = join(system32, 'WindowsPowerShell', 'v1.0', 'powershell.exe')
    // The process that started this one takes the local service along when it ends; the new one needs its own.
    const predecessor = process.connected ? process.ppid : process.pid
    const script = relaunchScript([...startCommand, `${RELAUNCH_SWITCH}${predecessor}`])
    try {
      await run(shell, ['-NoProfile', '-NonInteractive', '-Command', script], { windowsHide: true })
      return 'relaunching'
    } catch (error) {
      const { code, message, stderr = '' } = error as ExitError
      if (code === SCRIPT_DECLINED) return 'declined'
      console.warn('[elevation] the elevated relaunch could not be started', code, message, stderr.trim())
      return 'failed'
    }
  }

  async function relaunch(): Promise<RelaunchResult> {
    if (!canRelaunch(await state())) return 'unavailable'
    const result = await startElevated()
    if (result !== 'relaunching') return result
    try {
      await beforeExit()
    } catch (error) {
      console.warn('[elevation] the shutdown before the relaunch failed', error)
    }
    releaseInstance()
    process.exit(0)
  }

  return {
    state,
    canRelaunch,
    relaunch: () =>
      (relaunching ??= relaunch().finally(() => {
        relaunching = undefined
      })),
  }
}

/** The process that asked for this start, which must be gone before the single instance can be claimed. */
export function predecessorOf(startArguments: readonly string[]): number | undefined {
  const value = startArguments.find((argument) => argument.startsWith(RELAUNCH_SWITCH))?.slice(RELAUNCH_SWITCH.length)
  return value && /^\d+$/.test(value) && Number(value) > 0 ? Number(value) : undefined
}

/** Blocks: nothing of this start runs before the earlier one has let go, or has been given up. */
export function waitForPredecessor(startArguments: readonly string[]): void {
  const pid = predecessorOf(startArguments)
  if (!pid) return
  const until = Date.now() + PREDECESSOR_WAIT_MS
  const sleeper = new Int32Array(new SharedArrayBuffer(4))
  while (isRunning(pid) && Date.now() < until) Atomics.wait(sleeper, 0, 0, PREDECESSOR_POLL_MS)
}

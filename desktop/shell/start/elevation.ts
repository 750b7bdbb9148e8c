import type { ElevationState, RelaunchResult } from '../../../shared/bridge/shell.ts'
import { exitProcess } from '../../processes/node-command.ts'

/** Names the process that the new start waits for; see `scripts/start.mjs`. */
const RELAUNCH_SWITCH = '--elevated-relaunch='

/** Whether Kestova runs with administrator rights, and its restart with them, which some games need to be captured. */
export interface Elevation {
  state(): Promise<ElevationState>
  canRelaunch(state: ElevationState): boolean
  relaunch(): Promise<RelaunchResult>
}

/** The system's side of it. */
export interface AdministratorRights {
  state(): Promise<ElevationState>
  /** Asks the user, and starts a program with these rights. */
  start(command: readonly string[]): Promise<'relaunching' | 'declined' | 'failed'>
}

/** Undefined where no game needs them. */
async function findAdministratorRights(): Promise<AdministratorRights | undefined> {
  if (process.platform !== 'win32') return undefined
  return (await import('./elevation.windows.ts')).administratorRights
}

/** Which rights this program has. */
export const readElevation = async (): Promise<ElevationState> =>
  (await findAdministratorRights())?.state() ?? 'unknown'

export function createElevation(options: {
  packaged: boolean
  /** Starts the whole program again. */
  startCommand: readonly string[]
  /** Stops all services; the process ends right after. */
  beforeExit: () => Promise<void>
  releaseInstance: () => void
}): Elevation {
  const { packaged, startCommand, beforeExit, releaseInstance } = options
  let relaunching: Promise<RelaunchResult> | undefined

  const canRelaunch = (now: ElevationState) => packaged && now === 'standard'

  async function relaunch(): Promise<RelaunchResult> {
    const rights = await findAdministratorRights()
    if (!rights || !canRelaunch(await rights.state())) return 'unavailable'
    // The new start must wait until `scripts/start.mjs` has ended, too, because the local service ends with that.
    const predecessor = process.connected ? process.ppid : process.pid
    const result = await rights.start([...startCommand, `${RELAUNCH_SWITCH}${predecessor}`])
    if (result !== 'relaunching') return result
    try {
      await beforeExit()
    } catch (error) {
      console.warn('[elevation] the shutdown before the relaunch failed', error)
    }
    releaseInstance()
    return exitProcess()
  }

  return {
    state: readElevation,
    canRelaunch,
    relaunch: () =>
      (relaunching ??= relaunch().finally(() => {
        relaunching = undefined
      })),
  }
}

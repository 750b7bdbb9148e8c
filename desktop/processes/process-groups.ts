import type { ChildProcess } from 'node:child_process'
import { linuxGroups } from './process-groups.linux.ts'
import { windowsGroups } from './process-groups.windows.ts'

/** How the processes that a program starts end with it, and all of them with the host. */
export interface ProcessGroups {
  /** Whether a program must be started `detached`, and so lead a group of its own, for that to work. */
  needLeader: boolean
  /** Kills a program with all that it started. */
  kill(leader: ChildProcess): void
  /** However the host ends. */
  endWithHost(child: ChildProcess, leadsGroup: boolean): void
}

export const processGroups: ProcessGroups = process.platform === 'win32' ? windowsGroups : linuxGroups

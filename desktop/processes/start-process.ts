import { spawn, type ChildProcess, type ChildProcessWithoutNullStreams } from 'node:child_process'
import { constants, setPriority } from 'node:os'
import { isAbsolute, toNamespacedPath } from 'node:path'
import { processGroups } from './process-groups.ts'

export interface StartOptions {
  /** The program starts others, which are to end with it. */
  withChildren?: boolean | undefined
  /** How many inputs it has besides the usual one; they follow its outputs. */
  furtherInputs?: number | undefined
  /** Its working folder, when that matters. */
  folder?: string | undefined
  environment?: NodeJS.ProcessEnv | undefined
}

export const FIRST_FURTHER_PIPE = 3

/** Processes that lead a group of their own. */
const groupLeaders = new WeakSet<ChildProcess>()

/** Older Windows programs can open longer paths only with the prefix `\\?\`. */
const MAX_PLAIN_PATH = 247
const openable = (argument: string) =>
  argument.length > MAX_PLAIN_PATH && isAbsolute(argument) ? toNamespacedPath(argument) : argument

/** Starts a program that never outlives the host, however the host ends. */
export function startProcess(
  program: string,
  args: readonly string[],
  { withChildren = false, furtherInputs = 0, folder: cwd, environment: env }: StartOptions = {},
): ChildProcessWithoutNullStreams {
  const leadsGroup = withChildren && processGroups.needLeader
  const stdio = Array.from({ length: FIRST_FURTHER_PIPE + furtherInputs }, () => 'pipe' as const)
  const child = spawn(program, args.map(openable), { cwd, env, windowsHide: true, detached: leadsGroup, stdio })
  if (leadsGroup) groupLeaders.add(child)
  processGroups.endWithHost(child, leadsGroup)
  return child
}

export function killProcess(child: ChildProcess) {
  if (groupLeaders.has(child)) processGroups.kill(child)
  else child.kill('SIGKILL')
}

/** Leaves the processor to the game. */
export function lowerPriority({ pid }: ChildProcess) {
  if (pid === undefined) return
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL)
  } catch (error) {
    console.warn('[priority] could not lower a background job', error)
  }
}

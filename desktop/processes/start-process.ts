import { spawn, type ChildProcess, type ChildProcessWithoutNullStreams } from 'node:child_process'
import type { Socket } from 'node:net'
import { constants, setPriority } from 'node:os'
import { isAbsolute, toNamespacedPath } from 'node:path'

export interface StartOptions {
  /** The program starts others, which are to end with it. */
  withChildren?: boolean | undefined
  /** How many inputs it has besides the usual one; they follow its outputs. */
  furtherInputs?: number | undefined
}

export const FIRST_FURTHER_PIPE = 3

/** Processes that lead a group of their own. */
const groupLeaders = new WeakSet<ChildProcess>()

/** Windows programs of the old kind open a longer path only in its long form. */
const MAX_PLAIN_PATH = 247
const openable = (argument: string) =>
  argument.length > MAX_PLAIN_PATH && isAbsolute(argument) ? toNamespacedPath(argument) : argument

/** Starts a program that never outlives the host, however the host ends. */
export function startProcess(
  program: string,
  args: readonly string[],
  { withChildren = false, furtherInputs = 0 }: StartOptions = {},
): ChildProcessWithoutNullStreams {
  // On Windows a killed process takes its children along; elsewhere they would run on.
  const isWindows = process.platform === 'win32'
  const leadsGroup = withChildren && !isWindows
  const stdio = Array.from({ length: FIRST_FURTHER_PIPE + furtherInputs }, () => 'pipe' as const)
  const child = spawn(program, args.map(openable), { windowsHide: true, detached: leadsGroup, stdio })
  if (leadsGroup) groupLeaders.add(child)
  if (!isWindows && child.pid !== undefined) endWithHost(child, leadsGroup ? -child.pid : child.pid)
  return child
}

export function killProcess(child: ChildProcess) {
  if (child.pid === undefined || !groupLeaders.has(child)) {
    child.kill('SIGKILL')
    return
  }
  try {
    process.kill(-child.pid, 'SIGKILL')
  } catch {
    // the whole group has ended by itself
  }
}

/** Lets a game in front keep the machine. */
export function lowerPriority({ pid }: ChildProcess) {
  if (pid === undefined) return
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL)
  } catch (error) {
    console.warn('[priority] could not lower a background job', error)
  }
}

/**
 * Reads "+ id" and "- id" of processes, or of groups with a minus sign. Its input ends when the host does, and what is
 * still on the list then is killed.
 */
const GUARD_SCRIPT = `
trap '' HUP INT TERM
live=' '
while read -r change id; do
  case $change in
    +) live="$live$id " ;;
    -) live="\${live%% $id *} \${live#* $id }" ;;
  esac
done
kill -9 $live 2>/dev/null
`
let guard: Socket | undefined

function startGuard() {
  const shell = spawn('/bin/sh', ['-c', GUARD_SCRIPT], { detached: true, stdio: ['pipe', 'ignore', 'ignore'] })
  const input = shell.stdin as Socket
  const forget = () => {
    if (guard === input) guard = undefined
  }
  shell.on('error', forget).on('exit', forget).unref()
  input.on('error', forget).unref()
  return input
}

function endWithHost(child: ChildProcess, id: number) {
  const watching = (guard ??= startGuard())
  watching.write(`+ ${id}\n`)
  child.once('exit', () => {
    if (watching.writable) watching.write(`- ${id}\n`)
  })
}

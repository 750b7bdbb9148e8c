import { spawn } from 'node:child_process'
import type { Socket } from 'node:net'
import type { ProcessGroups } from './process-groups.ts'

/**
 * Keeps a list of processes: reads "+ id" to add one and "- id" to take it off; a negative id stands for a group. Its
 * input ends when the host does, however that happens. It then kills what is still on the list.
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

export const linuxGroups: ProcessGroups = {
  needLeader: true,
  kill({ pid }) {
    if (pid === undefined) return
    try {
      process.kill(-pid, 'SIGKILL')
    } catch {
      // the whole group has ended by itself
    }
  },
  endWithHost(child, leadsGroup) {
    if (child.pid === undefined) return
    const id = leadsGroup ? -child.pid : child.pid
    const watching = (guard ??= startGuard())
    watching.write(`+ ${id}\n`)
    child.once('exit', () => {
      if (watching.writable) watching.write(`- ${id}\n`)
    })
  },
}

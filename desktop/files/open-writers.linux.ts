/*
 * Looks through the open files of each process in /proc for one that has the given file open with
 * write access.
 */
import { readdir, readFile, readlink, realpath } from 'node:fs/promises'

/**
 * The lowest two bits of the flags: 0 is reading only, 1 writing only, 2 both.
 */
const ACCESS_MODE = 0o3

/** The numbers under which a process has the file open; none for processes of other users. */
async function handlesOf(pid: string, file: string) {
  const handles = await readdir(`/proc/${pid}/fd`).catch(() => [])
  // A handle closed meanwhile gives '', which keeps the targets in step with `handles`.
  const targets = await Promise.all(handles.map((handle) => readlink(`/proc/${pid}/fd/${handle}`).catch(() => '')))
  return handles.filter((_, index) => targets[index] === file)
}

async function canWrite(pid: string, handle: string) {
  const facts = await readFile(`/proc/${pid}/fdinfo/${handle}`, 'utf8').catch(() => '')
  return (parseInt(/^flags:\s*(\d+)/m.exec(facts)?.[1] ?? '0', 8) & ACCESS_MODE) !== 0
}

export async function isBeingWritten(path: string): Promise<boolean> {
  // The links in /proc name the resolved path, so one through a symlink would never match.
  const file = await realpath(path).catch(() => undefined)
  if (file === undefined) return false
  const processes = (await readdir('/proc')).filter((name) => /^\d+$/.test(name))
  for (const pid of processes)
    for (const handle of await handlesOf(pid, file)) if (await canWrite(pid, handle)) return true
  return false
}

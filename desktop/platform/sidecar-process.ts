import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { ChildProcess } from 'node:child_process'
import { hasSdl } from './input/sdl.ts'
import { nodeCommand } from '../processes/node-command.ts'

const RESTART_DELAYS_MS = [1_000, 5_000, 15_000, 30_000, 60_000]
const HEALTHY_RUN_MS = 60_000

export interface SidecarProgram {
  /** For the log, and to tell whether it is there. */
  path: string
  found: boolean
  command: string
  args: readonly string[]
}

interface SidecarFolders {
  packaged: boolean
  /** Where an installed build keeps its native programs. */
  resources: string
  application: string
  /** Told to our own sidecars, for what the program has fetched. */
  userData: string
}

/** The sidecars that this repository brings itself, for machines without the native programs. */
const ownPrograms: Readonly<Record<SidecarName, string>> = {
  'kestova-desktop-capture': 'sidecar/window-reader.ts',
  'kestova-input': 'input/input-reader.ts',
}
export type SidecarName = 'kestova-desktop-capture' | 'kestova-input'

const canReadPads = () => process.platform === 'win32' || hasSdl()

/** Finds the native program, else the one of this repository that speaks the same protocol. */
export function locateSidecar(
  name: SidecarName,
  { packaged, resources, application, userData }: SidecarFolders,
): SidecarProgram {
  const fileName = process.platform === 'win32' ? `${name}.exe` : name
  const built = join('src-desktop-capture', 'target', 'release', fileName)
  const candidates = packaged
    ? [join(resources, fileName)]
    : [resolve(built), join(application, built), join(application, '..', '..', built)]
  const native = candidates.find((path) => existsSync(path))
  if (native) return { path: native, found: true, command: native, args: [] }
  const script = fileURLToPath(new URL(ownPrograms[name], import.meta.url))
  const isUsable = existsSync(script) && (name !== 'kestova-input' || canReadPads())
  const { command, args } = nodeCommand(script)
  return { path: script, found: isUsable, command, args: [...args, userData] }
}

export interface RestartBudget {
  /** How long to wait after a run of this length; undefined once five restarts in a row are spent. */
  next(lastRunMs: number): number | undefined
  readonly spent: number
}

export function createRestartBudget(): RestartBudget {
  let spent = 0
  return {
    next(lastRunMs) {
      if (lastRunMs >= HEALTHY_RUN_MS) spent = 0
      const delay = RESTART_DELAYS_MS[spent]
      if (delay !== undefined) spent += 1
      return delay
    },
    get spent() {
      return spent
    },
  }
}

/** Takes chunks of text and hands on each complete line that is not blank, trimmed. */
export function createLineSplitter(onLine: (line: string) => void): (chunk: string) => void {
  let unfinished = ''
  return (chunk) => {
    const lines = (unfinished + chunk).split('\n')
    unfinished = lines.pop() ?? ''
    for (const line of lines) if (line.trim()) onLine(line.trim())
  }
}

/** For the sidecar's own side: takes each line of the host, and ends when the host goes, however it goes. */
export function followHost(onLine: (line: string) => void): void {
  process.stdin
    .setEncoding('utf8')
    .on('data', createLineSplitter(onLine))
    .on('end', () => process.exit(0))
}

/** Asks a child to end and waits for it; one that does not listen is killed. */
export async function stopAndWait(child: ChildProcess | undefined, timeoutMs: number): Promise<void> {
  if (!child?.pid || child.exitCode !== null || child.signalCode !== null) return
  await new Promise<void>((done) => {
    const timer = setTimeout(() => {
      child.kill('SIGKILL')
      done()
    }, timeoutMs)
    child.once('exit', () => {
      clearTimeout(timer)
      done()
    })
    child.kill()
  })
}

import { type ChildProcess, spawn, type SpawnOptions } from 'node:child_process'
import { existsSync } from 'node:fs'
import { once } from 'node:events'
import type { Readable } from 'node:stream'

const SCREEN = '1600x900x24'

/** Starts a program that Linux ends with this process, even if this process is killed. */
export function startBound(program: string, args: readonly string[], options: SpawnOptions): ChildProcess {
  const bound = existsSync('/usr/bin/setpriv') ? ['setpriv', '--pdeathsig', 'KILL', program] : [program]
  const [command = program, ...before] = bound
  return spawn(command, [...before, ...args], options)
}

/**
 * A virtual screen with a window manager, for tests on a machine without a display. Sets DISPLAY in this process's
 * environment, and returns the function that ends it all. Uses an existing display if there is one.
 */
export async function ensureDisplay(): Promise<() => void> {
  if (process.env['DISPLAY'] || process.platform !== 'linux') return () => {}

  const server = startBound('Xvfb', ['-displayfd', '3', '-screen', '0', SCREEN, '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const [number] = (await once(server.stdio[3] as Readable, 'data')) as [Buffer]
  const display = `:${number.toString().trim()}`
  process.env['DISPLAY'] = display
  const manager = startBound('openbox', ['--sm-disable'], { stdio: 'ignore' })
  manager.on('error', () => console.warn('[tests] openbox is missing; windows have no manager'))

  return () => {
    delete process.env['DISPLAY']
    manager.kill()
    server.kill()
  }
}

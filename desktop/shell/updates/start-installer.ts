import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { dirname } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'

/** An installer that can't run ends within this time. One that still runs then has started well. */
const SETTLED_MS = 500

/**
 * Starts a release's file, which installs it without asking anything once this process has ended. With `restart` it
 * then starts the new version, with the switch "--updated".
 */
export async function startInstaller(path: string, { restart }: { restart: boolean }): Promise<void> {
  const installerArguments = ['--silent', `--after=${process.pid}`, ...(restart ? ['--restart'] : [])]
  const installer = spawn(path, installerArguments, { cwd: dirname(path), detached: true, stdio: 'ignore' })
  await once(installer, 'spawn')
  await Promise.race([once(installer, 'exit'), delay(SETTLED_MS)])
  if (installer.exitCode) throw new Error(`it ended with ${installer.exitCode}`)
  installer.unref()
}

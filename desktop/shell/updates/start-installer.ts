import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { dirname } from 'node:path'

/**
 * Starts a release's file, which installs it without asking anything once this process has ended. With `restart` it
 * then starts the new version, with the switch "--updated".
 */
export async function startInstaller(path: string, { restart }: { restart: boolean }): Promise<void> {
  const installerArguments = ['--silent', `--after=${process.pid}`, ...(restart ? ['--restart'] : [])]
  const installer = spawn(path, installerArguments, { cwd: dirname(path), detached: true, stdio: 'ignore' })
  await once(installer, 'spawn')
  installer.unref()
}

import { spawn } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { rootFlags } from '../browser/browser-process.ts'
import { createProgramOpener, type OpenAddress } from './open-address.ts'

type CreateOpener = (options: { browser: string | undefined; profileFolder: string }) => OpenAddress

const openers: Partial<Record<NodeJS.Platform, CreateOpener>> = {
  win32: () => createProgramOpener('rundll32.exe', 'url.dll,FileProtocolHandler'),
  darwin: () => createProgramOpener('open'),
}

/**
 * As root, Linux' own opener cannot start a Chromium (it lacks the flag that root needs), so the browser is started
 * directly, with a profile of its own. It gets a pipe, and so ends when this program ends.
 */
const createLinuxOpener: CreateOpener = ({ browser, profileFolder }) => {
  if (rootFlags.length === 0 || !browser) return createProgramOpener('xdg-open')

  return (address) =>
    new Promise((resolve) => {
      mkdirSync(profileFolder, { recursive: true })
      const flags = [
        '--no-first-run',
        '--no-default-browser-check',
        '--password-store=basic',
        '--remote-debugging-pipe',
      ]
      const child = spawn(browser, [...rootFlags, ...flags, `--user-data-dir=${profileFolder}`, address], {
        stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
      })
      child.once('error', () => resolve(false))
      child.once('spawn', () => resolve(true))
      child.unref()
      for (const pipe of child.stdio.slice(3)) (pipe as unknown as { unref?: () => void } | null)?.unref?.()
    })
}

/** The system's own way to open an address. */
export const createSystemOpener = openers[process.platform] ?? createLinuxOpener

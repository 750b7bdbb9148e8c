import { spawn } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { rootFlags } from '../browser/browser-process.ts'
import { profileFolderFor } from '../browser/find-browser.ts'
import { createProgramOpener, hasOpened, type OpenAddress } from './open-address.ts'

type CreateOpener = (options: { browser: string | undefined; profileFolder: string }) => OpenAddress

const openers: Partial<Record<NodeJS.Platform, CreateOpener>> = {
  win32: () => async (address) => (await import('./opener.windows.ts')).openInFront(address),
  darwin: () => createProgramOpener('open'),
}

/** Linux' own opener may know no browser, though there is the one that shows our windows. */
function createLinuxOpener({ browser, profileFolder }: Parameters<CreateOpener>[0]): OpenAddress {
  const openBySystem = createProgramOpener('xdg-open')
  if (!browser) return openBySystem
  if (rootFlags.length > 0) return createRootOpener(browser, profileFolder)
  const openInBrowser = createProgramOpener(browser)
  return async (address) => (await openBySystem(address)) || openInBrowser(address)
}

/**
 * As root, Linux' own opener cannot start a Chromium (it lacks the flag that root needs), so the browser is started
 * directly, with a profile of its own. It gets a pipe, and so ends when this program ends.
 */
function createRootOpener(browser: string, wantedFolder: string): OpenAddress {
  return (address) => {
    const profileFolder = profileFolderFor(browser, wantedFolder)
    mkdirSync(profileFolder, { recursive: true })
    const flags = ['--no-first-run', '--no-default-browser-check', '--password-store=basic', '--remote-debugging-pipe']
    const child = spawn(browser, [...rootFlags, ...flags, `--user-data-dir=${profileFolder}`, address], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    })
    for (const pipe of child.stdio.slice(3)) (pipe as unknown as { unref?: () => void } | null)?.unref?.()
    return hasOpened(child)
  }
}

/** The system's own way to open an address. */
export const createSystemOpener = openers[process.platform] ?? createLinuxOpener

import { spawn } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { rootFlags } from '../browser/browser-process.ts'

/** Hands a web or mail address to the user's own program; answers whether that program started. */
export type OpenAddress = (address: string) => Promise<boolean>

const SCHEMES = new Set(['http:', 'https:', 'mailto:'])

/** The address in its normal form, or undefined for everything but web pages and mails. */
export function checkedAddress(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined
  const url = new URL(address)
  return SCHEMES.has(url.protocol) ? url.href : undefined
}

function start(program: string, args: readonly string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true, windowsHide: true })
    child.once('error', () => resolve(false))
    child.once('spawn', () => {
      child.unref()
      resolve(true)
    })
  })
}

/**
 * The system's own opener. As root on Linux that one cannot start a Chromium (it lacks the flag that root needs), so
 * the browser is started directly, with a profile of its own. It gets a pipe, and so ends when this program ends.
 */
export function createSystemOpener(options: { browser: string | undefined; profileFolder: string }): OpenAddress {
  const { browser, profileFolder } = options
  if (process.platform === 'win32') return (address) => start('rundll32.exe', ['url.dll,FileProtocolHandler', address])
  if (process.platform === 'darwin') return (address) => start('open', [address])
  if (rootFlags.length === 0 || !browser) return (address) => start('xdg-open', [address])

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

/** An opener that a setting names: a program that gets the address as its only argument. */
export const createProgramOpener =
  (program: string): OpenAddress =>
  (address) =>
    start(program, [address])

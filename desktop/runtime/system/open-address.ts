import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as delay } from 'node:timers/promises'

/** Hands a web or mail address to the user's own program; answers whether that program took it. */
export type OpenAddress = (address: string) => Promise<boolean>

const SCHEMES = new Set(['http:', 'https:', 'mailto:'])
/** Whoever finds no program to open an address with ends sooner. Some stay until the browser is closed. */
const FAILURE_MS = 5000

/** The address in its normal form, or undefined for everything but web pages and mails. */
export function checkedAddress(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined
  const url = new URL(address)
  return SCHEMES.has(url.protocol) ? url.href : undefined
}

/** Whether this opener has started and didn't fail at once. It may outlive this program. */
export async function hasOpened(opener: ChildProcess): Promise<boolean> {
  opener.unref()
  try {
    const [exitCode] = await Promise.race([once(opener, 'exit'), delay(FAILURE_MS, [0], { ref: false })])
    return exitCode === 0
  } catch {
    return false
  }
}

/** An opener that is a program: it gets the address as its last argument. */
export const createProgramOpener =
  (program: string, ...args: readonly string[]): OpenAddress =>
  (address) =>
    hasOpened(spawn(program, [...args, address], { stdio: 'ignore', detached: true }))

import { startDetached } from '../../processes/start-detached.ts'

/** Hands a web or mail address to the user's own program; answers whether that program started. */
export type OpenAddress = (address: string) => Promise<boolean>

const SCHEMES = new Set(['http:', 'https:', 'mailto:'])

/** The address in its normal form, or undefined for everything but web pages and mails. */
export function checkedAddress(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined
  const url = new URL(address)
  return SCHEMES.has(url.protocol) ? url.href : undefined
}

/** An opener that is a program: it gets the address as its last argument. */
export const createProgramOpener =
  (program: string, ...args: readonly string[]): OpenAddress =>
  (address) =>
    startDetached(program, [...args, address])

import type { SystemServices } from '../runtime.ts'

/** With it, the program starts without its window, as at a login. */
export const HIDDEN_START = '--hidden'

/** How the system starts this program: what it tells the system about links and about signing in to the machine. */
export type Registration = Pick<SystemServices, 'registerLinkScheme' | 'loginItem'>

export async function findRegistration(
  startCommand: readonly string[],
  startArguments: readonly string[],
  userData: string,
): Promise<Registration> {
  const side = process.platform === 'win32' ? import('./registration.windows.ts') : import('./registration.linux.ts')
  return (await side).createRegistration(startCommand, startArguments.includes(HIDDEN_START), userData)
}

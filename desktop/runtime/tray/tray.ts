import type { Tray, TrayOptions } from '../runtime.ts'

export interface TrayPlace {
  createTray(options: TrayOptions): Tray
  close(): void
}

/** The place for icons on this desktop; undefined when it has none, even after so long. */
export async function findTrayPlace(patienceMs = 0): Promise<TrayPlace | undefined> {
  const side = process.platform === 'win32' ? import('./tray.windows.ts') : import('./tray.linux.ts')
  return (await side).findTrayPlace(patienceMs)
}

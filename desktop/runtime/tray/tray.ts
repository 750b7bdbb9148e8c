import type { Tray, TrayOptions } from '../runtime.ts'

export interface TrayPlace {
  createTray(options: TrayOptions): Tray
  close(): void
}

/** The place for icons on this desktop; undefined when it has none. */
export async function findTrayPlace(): Promise<TrayPlace | undefined> {
  const side = process.platform === 'win32' ? import('./tray.windows.ts') : import('./tray.linux.ts')
  return (await side).findTrayPlace()
}

import { access, mkdir } from 'node:fs/promises'
import { isAbsolute, parse, relative } from 'node:path'

/** Where in a folder a path lies; nothing for the folder itself and for everything outside of it. */
export function pathInside(folder: string, path: string): string | undefined {
  const inside = relative(folder, path)
  return inside === '' || isAbsolute(inside) || /^\.\.(?:[/\\]|$)/.test(inside) ? undefined : inside
}

/** Makes a folder with those above it. On a drive that has just left, `mkdir` alone may go on for ever, as on Wine. */
export async function makeFolder(folder: string): Promise<void> {
  await access(parse(folder).root)
  await mkdir(folder, { recursive: true })
}

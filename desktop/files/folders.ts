import { readdir } from 'node:fs/promises'
import { isAbsolute, relative } from 'node:path'

/** Where in a folder a path lies; nothing for the folder itself and for everything outside of it. */
export function pathInside(folder: string, path: string): string | undefined {
  const inside = relative(folder, path)
  return inside === '' || isAbsolute(inside) || /^\.\.(?:[/\\]|$)/.test(inside) ? undefined : inside
}

/** The folder of an absent drive cannot be read, or was made anew: it says nothing about the files that were in it. */
export const holdsAnything = (folder: string): Promise<boolean> =>
  readdir(folder).then(
    (names) => names.length > 0,
    () => false,
  )

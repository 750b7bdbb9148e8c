import { isAbsolute, relative } from 'node:path'

/** Where in a folder a path lies; nothing for the folder itself and for everything outside of it. */
export function pathInside(folder: string, path: string): string | undefined {
  const inside = relative(folder, path)
  return inside === '' || isAbsolute(inside) || /^\.\.(?:[/\\]|$)/.test(inside) ? undefined : inside
}

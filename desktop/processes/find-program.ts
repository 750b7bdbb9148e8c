import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, extname, isAbsolute, join } from 'node:path'

/** Finds a program among the system's. */
export function findProgram(name: string): string | undefined {
  const file = process.platform === 'win32' && extname(name) === '' ? `${name}.exe` : name
  // Relative entries would run whatever lies in the working folder.
  const folders = (process.env['PATH'] ?? '').split(delimiter).filter(isAbsolute)
  return folders.map((folder) => join(folder, file)).find(isProgram)
}

export function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

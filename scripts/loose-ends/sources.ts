import { readdirSync, readFileSync } from 'node:fs'
import { join, posix, resolve } from 'node:path'

export const root = resolve(import.meta.dirname, '..', '..')

const isCode = (path: string) => /\.(vue|ts|txt)$/.test(path) && !path.endsWith('.d.ts')
const isTest = (path: string) => /\.(test|bench)\.ts$|\/test\//.test(path)

function* codeIn(folder: string): Generator<[path: string, code: string]> {
  for (const name of readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })) {
    const path = `${folder}/${name.replaceAll('\\', '/')}`
    if (isCode(path)) yield [path, readFileSync(join(root, path), 'utf8')]
  }
}

/** Every file of code, by its path from the project's folder. */
const code = new Map(
  ['client', 'desktop', 'shared', 'standins', 'tests', 'scripts'].flatMap((folder) => [...codeIn(folder)]),
)

/** The code of the program itself below these folders, without its tests. */
export const programCode = (...folders: string[]) =>
  [...code].filter(([path]) => folders.some((folder) => path.startsWith(`${folder}/`)) && !isTest(path))

/** What stands in each file of code, with the tests. */
export const allCode = () => [...code.values()]

export const codeOf = (path: string) => code.get(path) ?? ''

export const quoted = (text = '') => [...text.matchAll(/'([^']+)'/g)].map((match) => match[1] ?? '')

/** The file that `path` names, as seen from `from`. */
export const beside = (from: string, path = '') => posix.join(posix.dirname(from), path)

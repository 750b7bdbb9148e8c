/*
 * Compares the files that exist with those that the program reaches, in three ways: through the
 * lists that import them, through the paths that client code names, and through the build script.
 * Each generator yields one message for each file left out, and `looseFiles` joins them.
 */
import { readFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { beside, codeOf, programCode, root } from './sources.ts'

/** Files that only take effect once another file imports them. */
const LISTS: readonly [files: RegExp, list: string][] = [
  [/^client\/features\/[^/]+\/routes\.ts$/, 'client/routes.ts'],
  [/^shared\/bridge\//, 'shared/bridge/index.ts'],
  [/^shared\/service\/[^/]+$/, 'shared/service/calls.ts'],
  [/^standins\/service\/.+routes\.ts$/, 'standins/service/topics.ts'],
]

const pathsIn = (path: string) => [...codeOf(path).matchAll(/'(\.[^']+)'/g)].map(([, file]) => beside(path, file))

/** The file and everything that it imports, directly or through others. */
function comingWith(path: string) {
  // A loop over a Set also visits what is added on the way, and a Set ignores duplicates. So this
  // follows imports to any depth and still ends when files import each other.
  const files = new Set([path])
  for (const file of files) for (const other of pathsIn(file)) files.add(other)
  return files
}

function* unlisted() {
  for (const [files, list] of LISTS) {
    const listed = comingWith(list)
    for (const [path] of programCode(posix.dirname(list)))
      if (files.test(path) && !listed.has(path)) yield `${path} isn't part of the program yet: import it in ${list}`
  }
}

/** As in `import.meta.glob('./sections/*.vue')`. */
const isGlobbed = (glob: string, path: string) => posix.dirname(glob) === posix.dirname(path) && glob.endsWith('/*.vue')

function* unopened() {
  const named = programCode('client').flatMap(([path]) => pathsIn(path))
  // Paths with a `*` are patterns, and are compared by folder.
  const [files, globs] = [new Set(named), named.filter((path) => path.includes('*'))]
  for (const [path] of programCode('client'))
    if (path.endsWith('.vue') && !files.has(path) && !globs.some((glob) => isGlobbed(glob, path)))
      yield `Nothing shows ${path}: add a page to its feature's routes.ts, any other component to a page`
}

/**
 * A quoted `.ts` path that no import precedes counts as a program of its own. The build script has
 * to name it in single quotes without the ending: `desktop/a/worker.ts` as `'desktop/a/worker'`.
 */
function* unbuilt() {
  const build = readFileSync(join(root, 'scripts/build.mjs'), 'utf8')
  for (const [path, code] of programCode('desktop'))
    for (const [, file] of code.matchAll(/(?<!\b(?:from|import) |import\()'([\w./-]+\.ts)'/g)) {
      const program = beside(path, file)
      if (!build.includes(`'${program.slice(0, -'.ts'.length)}'`))
        yield `${program} runs as its own process or worker: add it to \`programs\` in scripts/build.mjs`
    }
}

/** Finds files that exist but aren't part of the program yet. */
export const looseFiles = () => [...unlisted(), ...unopened(), ...unbuilt()]

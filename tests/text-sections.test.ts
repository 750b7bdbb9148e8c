/*
 * Reads the client's code with regular expressions, without running it, and reports texts whose
 * section isn't loaded when a page or dialog opens. `readModule` takes the texts, the `loadTexts`
 * calls and the imports from one file. `open` walks from `main.ts` along the imports, and treats a
 * lazy import as an opening of its own, which inherits the sections there so far.
 */
import { existsSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { client, readCatalogue } from './catalogue.ts'

const english = readCatalogue('en-US')

/**
 * The default lets a pattern that found nothing give an empty list.
 */
const quoted = (code = '') => [...code.matchAll(/'([^']+)'/g)].map((match) => match[1] ?? '')

/** The sections named beside a lazy import: right behind it, or as the `texts` of its route. */
function namedAfter(code: string): string[] {
  // Stops at the next `path:`, or the `texts` of the following route would be counted for this
  // one.
  const [route = ''] = code.split(/\bpath:/)
  return [/^(?:,\s*'[^']+')+/, /\btexts: \[[^\]]*\]/].flatMap((names) => quoted(names.exec(route)?.[0]))
}

/** The texts that code asks for, each with the sections where it may stand: some keys are finished at run time. */
function* textsIn(code: string): Generator<[text: string, sections: string[]]> {
  for (const [, key = ''] of code.matchAll(/['"]([\w-]+(?:\.[\w-]+)+)['"]/g)) {
    const message = english.get(key)
    if (message) yield [key, [message.section]]
  }
  // For a key that begins with `menu.` and ends in a variable, all keys with that start are
  // candidates, and one loaded section among theirs is enough.
  for (const [, start = ''] of code.matchAll(/`([\w-]+\.[\w.-]*)\$\{/g)) {
    const found = [...english].filter(([key]) => key.startsWith(start))
    if (found.length > 0) yield [`${start}…`, found.map(([, { section }]) => section)]
  }
}

function readModule(path: string) {
  // Other kinds of files, and paths that don't exist, count as empty, so the walk ends there.
  const code = /\.(vue|ts)$/.test(path) && existsSync(path) ? readFileSync(path, 'utf8') : ''
  const at = (file = '') => resolve(dirname(path), file)
  return {
    texts: [...textsIn(code)],
    loads: [...code.matchAll(/\bloadTexts\(([^)]*)\)/g)].flatMap((match) => quoted(match[1])),
    imports: [...code.matchAll(/^(?:import|export)\b(?! type)[^'(]*'(\.[^']+)'/gm)].map((match) => at(match[1])),
    lazyImports: [...code.matchAll(/\bimport\('(\.[^']+)'\)/g)].map((match) => ({
      path: at(match[1]),
      names: namedAfter(code.slice(match.index + match[0].length)),
    })),
  }
}

test('pages and dialogs name the sections that they show', () => {
  const missing = new Set<string>()
  const opened = new Set<string>()

  /** Follows what loads together with `entry`, then all that opens from there, with the sections there by then. */
  function open(entry: string, brought: readonly string[], running: ReadonlySet<string>) {
    // `brought` is sorted, so the same sections give the same key. This also ends circles of lazy
    // imports.
    const visit = [entry, ...brought].join()
    if (opened.has(visit)) return
    opened.add(visit)
    // Modules that already run have been checked with their own opening. The copy keeps separate
    // openings from affecting each other.
    const modules = new Set(running)
    const waiting = [entry]
    const later: { path: string; names: string[] }[] = []
    for (let path = waiting.pop(); path; path = waiting.pop()) {
      if (modules.has(path)) continue
      modules.add(path)
      const { texts, loads, imports, lazyImports } = readModule(path)
      // A `loadTexts` call counts only for the module in which it stands.
      const isThere = (name: string) => name.startsWith('first/') || brought.includes(name) || loads.includes(name)
      for (const [text, places] of texts)
        if (!places.some(isThere))
          missing.add(`${relative(client, path)}: ${text} needs ${places[0]} when ${relative(client, entry)} opens`)
      waiting.push(...imports)
      later.push(...lazyImports)
    }
    for (const { path, names } of later) open(path, [...new Set([...brought, ...names])].toSorted(), modules)
  }

  open(join(client, 'main.ts'), [], new Set())
  expect([...missing]).toEqual([])
})

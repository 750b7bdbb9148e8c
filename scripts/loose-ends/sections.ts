import { english } from './catalogue.ts'
import { beside, codeOf, quoted } from './sources.ts'

/** The sections named beside a lazy import: right behind it, or as the `texts` of its route. */
function namedAfter(code: string): string[] {
  const [route = ''] = code.split(/\bpath:/)
  return [/^(?:,\s*'[^']+')+/, /\btexts: \[[^\]]*\]/].flatMap((names) => quoted(names.exec(route)?.[0]))
}

/** The texts that code asks for, each with the sections where it may stand: some keys are finished at run time. */
function* textsIn(code: string): Generator<[text: string, sections: string[]]> {
  for (const [, key = ''] of code.matchAll(/['"]([\w-]+(?:\.[\w-]+)+)['"]/g)) {
    const message = english.get(key)
    if (message) yield [key, [message.section]]
  }
  for (const [, start = ''] of code.matchAll(/`([\w-]+\.[\w.-]*)\$\{/g)) {
    const found = [...english].filter(([key]) => key.startsWith(start))
    if (found.length > 0) yield [`${start}…`, found.map(([, { section }]) => section)]
  }
}

function readModule(path: string) {
  const code = /\.(vue|ts)$/.test(path) ? codeOf(path) : ''
  return {
    texts: [...textsIn(code)],
    loads: [...code.matchAll(/\bloadTexts\(([^)]*)\)/g)].flatMap((match) => quoted(match[1])),
    imports: [...code.matchAll(/^(?:import|export)\b(?! type)[^'(]*'(\.[^']+)'/gm)].map(([, file]) =>
      beside(path, file),
    ),
    lazyImports: [...code.matchAll(/\bimport\('(\.[^']+)'\)/g)].map((match) => ({
      path: beside(path, match[1]),
      names: namedAfter(code.slice(match.index + match[0].length)),
    })),
  }
}

/** Finds pages and dialogs that show texts which aren't loaded with them. */
export function looseSections(): string[] {
  const missing = new Map<string, string>()
  const opened = new Set<string>()

  /** Follows what loads together with `entry`, then all that opens from there, with the sections there by then. */
  function open(entry: string, brought: readonly string[], running: ReadonlySet<string>) {
    const visit = [entry, ...brought].join()
    if (opened.has(visit)) return
    opened.add(visit)
    const modules = new Set(running)
    const waiting = [entry]
    const later: { path: string; names: string[] }[] = []
    for (let path = waiting.pop(); path; path = waiting.pop()) {
      if (modules.has(path)) continue
      modules.add(path)
      const { texts, loads, imports, lazyImports } = readModule(path)
      const isThere = (name: string) => name.startsWith('first/') || brought.includes(name) || loads.includes(name)
      for (const [text, [section = '', ...others]] of texts)
        if (![section, ...others].some(isThere))
          missing.set(
            `${entry} opens without the texts of '${section}'`,
            `${path} shows ${text}. Name the section in the page's meta.texts, or in withTexts`,
          )
      waiting.push(...imports)
      later.push(...lazyImports)
    }
    for (const { path, names } of later) open(path, [...new Set([...brought, ...names])].toSorted(), modules)
  }

  open('client/main.ts', [], new Set())
  return [...missing].map(([fault, remedy]) => `${fault}: ${remedy}`)
}

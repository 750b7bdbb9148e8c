import { codeOf, programCode } from './sources.ts'

const DRAWINGS = 'client/assets/tabler-icons.txt'

/** Finds icons that aren't in the client's set. A `LibraryIcon` can show all others, too. */
export function looseIcons(): string[] {
  const brought = new Set([...codeOf(DRAWINGS).matchAll(/^([a-z][\w-]*)/gm)].map(([, name]) => `tabler-${name}`))
  return programCode('client').flatMap(([path, code]) => {
    const named = code.replaceAll(/<LibraryIcon [^>]*>/g, '').matchAll(/['"](tabler-[a-z\d-]+)['"]/g)
    const missing = [...new Set([...named].map(([, name = '']) => name))].filter((name) => !brought.has(name))
    return missing.map(
      (name) => `${path} shows ${name}, which isn't in the client's set: add its drawing to ${DRAWINGS}`,
    )
  })
}

import { allCode, programCode } from './sources.ts'

/** These complete a small set of functions, of which the program doesn't need all. */
const KEPT = new Set(['isValidationErrorKind', 'formatPaddedMinutesSeconds'])

/** Finds what is exported although no other line uses it, not even in a test. */
export function looseExports(): string[] {
  const uses = new Map<string, number>()
  for (const code of allCode()) for (const [word] of code.matchAll(/\w+/g)) uses.set(word, (uses.get(word) ?? 0) + 1)
  return programCode('client', 'desktop', 'shared', 'standins').flatMap(([path, code]) =>
    [...code.matchAll(/^export (?:async )?(?:class|const|function|interface|type) (\w+)/gm)]
      .filter(([, name = '']) => uses.get(name) === 1 && !KEPT.has(name))
      .map(([, name]) => `Nothing uses ${name}, which ${path} exports: use it, or remove it`),
  )
}

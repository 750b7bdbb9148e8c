import { programCode } from './sources.ts'

/** Finds events that the host never sends. The compiler finds requests without a handler. */
export function looseEvents(): string[] {
  const host = programCode('desktop')
    .map(([, code]) => code)
    .join('\n')
  return programCode('shared/bridge').flatMap(([path, code]) => {
    const names = [...code.matchAll(/^ {2}(\w+): event\b/gm)].map(([, name = '']) => name)
    const unsent = names.filter((name) => !new RegExp(`\\.${name}\\b`).test(host))
    return unsent.map((name) => `Nothing in desktop/ sends ${name} (${path}): send it with bridge.send, or remove it`)
  })
}

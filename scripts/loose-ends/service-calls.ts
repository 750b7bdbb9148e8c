import { allRoutes } from '../../standins/service/topics.ts'
import { codeOf, programCode, quoted } from './sources.ts'

/** Stands in for the service, which routes only use when they are called. */
const anything: never = new Proxy(() => '', {
  get(_, name) {
    if (name === Symbol.toPrimitive) return () => ''
    return name === Symbol.iterator ? () => [].values() : anything
  },
  apply: () => anything,
}) as never

function* unanswered() {
  const answered = new Set(allRoutes(anything).map(({ name }) => name))
  for (const [path, code] of programCode('shared/service'))
    for (const [, call = ''] of code.matchAll(/^ {2}'([A-Z]+ \/[^']+)':/gm))
      if (!answered.has(call))
        yield `The local service doesn't answer ${call} (${path}): add a route in standins/service/`
}

const SITE = 'standins/service/site/routes.ts'

/** The service sends `/name` to the player of that name, unless it is known to be a page. */
function* unkeptAddresses() {
  const [, words = ''] = /const CLIENT_PAGES = ([^]*?)\.split/.exec(codeOf(SITE)) ?? []
  const kept = new Set(quoted(words).join('').split(' '))
  const routes = programCode('client').filter(([path]) => /(routes|redirects)\.ts$/.test(path))
  for (const [path, code] of routes)
    for (const [, word = ''] of code.matchAll(/\bpath: '\/([\w-]+)/g))
      if (!kept.has(word))
        yield `A player named ${word} would take the address of a page in ${path}: add it to CLIENT_PAGES in ${SITE}`
}

/** Of two pages with one address or name, only one can be opened. */
function* doubledPages() {
  const known = new Map<string, string>()
  for (const [path, code] of programCode('client/features').filter(([file]) => file.endsWith('/routes.ts')))
    for (const [, entry = ''] of code.matchAll(/^ {4}((?:name|path): '[^']+')/gm)) {
      if (known.has(entry)) yield `Two pages have ${entry}, in ${known.get(entry)} and ${path}: change one of them`
      known.set(entry, path)
    }
}

/** Finds calls and page addresses that the local service doesn't know yet, and pages that stand in each other's way. */
export const looseCalls = () => [...unanswered(), ...unkeptAddresses(), ...doubledPages()]

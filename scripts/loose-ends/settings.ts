/*
 * Holds four places against each other as plain text: the settings record, the handlers, the
 * bridge and the client's pages. Their code is joined into a few long strings when the module
 * loads, and the generators search these with regular expressions, yielding a sentence for each
 * mismatch. Nothing is parsed, so the patterns rely on the indentation and quotes of the searched
 * files.
 */
import { english } from './catalogue.ts'
import { codeOf, programCode } from './sources.ts'

const RECORD = 'desktop/shell/settings/settings-record.ts'
const HANDLERS = 'desktop/shell/settings/settings-handlers.ts'
const BRIDGE = 'shared/bridge/settings.ts'
/** These can only be changed in the settings file. */
const WITHOUT_OPERATIONS = new Set(['captionsAutoTranscribe', 'captionStylePreset'])

const namesIn = (path: string, pattern: RegExp) => [...codeOf(path).matchAll(pattern)].map(([, name = '']) => name)
const joined = (code: readonly [path: string, code: string][]) => code.map(([, text]) => text).join('\n')
const lowerFirst = (name: string) => name.charAt(0).toLowerCase() + name.slice(1)

/**
 * The record names the settings itself, so with it in here the searches below would always
 * succeed.
 */
const hostFiles = programCode('desktop').filter(([path]) => path !== RECORD)
const host = joined(hostFiles)
const hostWithoutHandlers = joined(hostFiles.filter(([path]) => path !== HANDLERS))
const pages = joined(programCode('client'))
const otherPages = joined(programCode('client').filter(([path]) => !path.startsWith('client/features/settings/')))
/** Some settings are read by computed names, such as `${action}Keycode`. */
const endings = [...host.matchAll(/`\$\{\w+\}([A-Z]\w+)`/g)].map(([, ending = '']) => ending)

/**
 * For `Volume` this matches `getVolume`, `setVolume`, `useSetting('volume` and `setting="volume`.
 * With the verb `set`, `getVolume` alone no longer counts.
 */
const asksFor = (code: string, operation: string, verb = '(get|set)') =>
  new RegExp(`\\b${verb}${operation}\\b|(useSetting\\(|setting=")'?${lowerFirst(operation)}\\b`).test(code)

function* preferences() {
  for (const name of namesIn(RECORD, /^ {2}(\w+): setting\(/gm)) {
    // With the ending `Keycode`, `muteKeycode` skips both checks, as a search for its full name
    // could miss its use.
    if (endings.some((ending) => name.endsWith(ending))) continue
    const [operation] = namesIn(HANDLERS, new RegExp(`\\bget(\\w+): read\\('${name}'\\)`, 'g'))
    const hasEffect = new RegExp(`\\b${name}\\b`).test(hostWithoutHandlers)
    // A mention in the handlers alone is no effect, but a page outside the settings that asks for
    // the operation is.
    if (!hasEffect && !(operation && asksFor(otherPages, operation)))
      yield `The setting ${name} has no effect: nothing reads it, as settings.get('${name}') does in desktop/program/`
    // The lookbehind passes over `.get('volume')`, which is a mere read; another mention, also in
    // the handlers, is enough.
    if (!WITHOUT_OPERATIONS.has(name) && !new RegExp(`(?<!\\.get\\(')\\b${name}\\b`).test(host))
      yield `The setting ${name} can't be changed: declare its two operations in ${BRIDGE} and answer them in ${HANDLERS}`
  }
}

function* operations() {
  for (const name of namesIn(BRIDGE, /^ {2}set(\w+):/gm))
    if (!asksFor(pages, name, 'set'))
      yield `The setting ${lowerFirst(name)} is on no page: give it a <SettingRow> in client/features/settings/`
}

function* mixedUp() {
  for (const [, operation = '', read] of codeOf(HANDLERS).matchAll(/\bget(\w+): read\('(\w+)'\)/g)) {
    // Without a matching setter, `written` falls back to `read`, so nothing is reported.
    const [written = read] = namesIn(HANDLERS, new RegExp(`\\bset${operation}: (?:turn|choose)\\('(\\w+)'`, 'g'))
    if (written !== read) yield `get${operation} reads ${read}, but set${operation} writes ${written}: see ${HANDLERS}`
  }
}

function* rows() {
  for (const [path, code] of programCode('client/features/settings')) {
    if (path.endsWith('/SettingRow.vue')) continue
    // Quoted values are taken whole, so that a `>` inside one doesn't end the tag early.
    for (const [row] of code.matchAll(/<SettingRow\b(?:[^>"]|"[^"]*")*>/g)) {
      const name = (/\stext="([\w.]+)"/.exec(row) ?? /\ssetting="([\w.]+)"/.exec(row))?.[1]
      // Without a bound `:hint`, `text="volume"` needs both `volume` and `volumeHint`.
      const needed = row.includes(' :hint=') ? [name] : [name, `${name}Hint`]
      for (const text of needed)
        if (!english.has(`desktop.settings.${text}`))
          yield `desktop.settings.${text} is missing in every language: a row in ${path} shows it`
    }
  }
}

/** Finds settings without an effect, a way to change them, a row or its texts, and those that are mixed up. */
export const looseSettings = () => [...preferences(), ...operations(), ...mixedUp(), ...rows()]

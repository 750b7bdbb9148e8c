import { existsSync, readFileSync, readdirSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import type { Plugin } from 'vite'

interface Description {
  name: string
  version: string
  /** Old packages give an object here. Their licence is known from its text, which they contain. */
  license?: unknown
  dependencies?: Record<string, string>
  optionalDependencies?: Record<string, string>
}

interface Notice {
  title: string
  texts: readonly string[]
}

interface Correction {
  of: RegExp
  licence?: string
  /** Where to find the source code, which the GNU licences require. */
  source?: string
  /** A folder inside the package that contains other people's work, with its own licence. */
  carried?: string
}

const root = join(import.meta.dirname, '..')

/** Players also get these: the first is part of the client's styles, the second is installed on Windows. */
const ALSO_GIVEN = ['tailwindcss', '@hakuneko/ffmpeg-binaries']

/** For packages whose description of their licence is wrong, or leaves out their source or work that they contain. */
const CORRECTIONS: readonly Correction[] = [
  { of: /^@hakuneko\//, licence: 'GPL-3.0-or-later', source: 'https://ffmpeg.org/download.html' },
  { of: /^libheif-js$/, source: 'https://github.com/strukturag/libheif' },
  { of: /^uiohook-napi$/, licence: 'MIT AND LGPL-3.0-or-later', source: 'https://github.com/kwhat/libuiohook' },
  { of: /^nodejs-whisper$/, carried: 'cpp/whisper.cpp' },
]

const readText = (...path: string[]) =>
  readFileSync(join(...path), 'utf8')
    .replaceAll('\r\n', '\n')
    .trim()
const describe = (folder: string) => JSON.parse(readText(folder, 'package.json')) as Description

/** Licence texts for packages that only name their licence. */
const usualTexts = readdirSync(join(import.meta.dirname, 'licences')).map((file) => ({
  name: basename(file, '.txt'),
  text: readText(import.meta.dirname, 'licences', file),
}))

const phraseModels: Notice = {
  title: 'The models that hear "Kestova, clip that"',
  texts: [readText(root, 'desktop', 'voice', 'phrase-model', 'terms.txt')],
}

function textsIn(folder: string) {
  const files = readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isFile())
  const names = files.map(({ name }) => name).filter((name) => /^(licen[sc]e|copying|notice|third-party)/i.test(name))
  return names.map((name) => readText(folder, name))
}

function noticeOf(folder: string): Notice {
  const { name, version, license } = describe(folder)
  const correction = CORRECTIONS.find(({ of }) => of.test(name))
  const licence = correction?.licence ?? (typeof license === 'string' ? license : '')
  const source = correction?.source && `source: ${correction.source}`
  const own = [folder, ...(correction?.carried ? [join(folder, correction.carried)] : [])].flatMap(textsIn)
  // Packages under a GNU licence don't contain its text. "LGPL" also matches "GPL", whose text it needs, too.
  const usual = usualTexts.filter((each) => licence.includes(each.name) && (!own.length || each.name.includes('GPL')))
  return {
    title: [`${name} ${version}`, licence, source].filter(Boolean).join(', '),
    texts: [...own, ...usual.map((each) => each.text)],
  }
}

/** Where Node finds a package that the package in this folder imports. */
function findPackage(name: string, folder: string): string | undefined {
  const place = join(folder, 'node_modules', name)
  if (existsSync(place)) return place
  return folder === root ? undefined : findPackage(name, dirname(folder))
}

function needsOf(folder: string) {
  const { dependencies, optionalDependencies } = describe(folder)
  return Object.keys({ ...dependencies, ...optionalDependencies })
}

function addNeeded(folders: Set<string>, names: readonly string[], asker: string) {
  for (const name of names) {
    const folder = findPackage(name, asker)
    if (!folder || folders.has(folder)) continue // optional ones may be missing
    folders.add(folder)
    addNeeded(folders, needsOf(folder), folder)
  }
}

/**
 * The licences of all that players get: the packages in the client's bundle, those of the host with all that they need,
 * and models.
 */
export function noticesFor(bundled: Iterable<string> = []): Notice[] {
  const folders = new Set(bundled)
  addNeeded(folders, [...needsOf(root), ...ALSO_GIVEN], root)
  return [...[...folders].map(noticeOf), phraseModels].toSorted((one, other) => (one.title < other.title ? -1 : 1))
}

/** Each licence text once, below the names of all packages that it applies to. */
function asPage(notices: readonly Notice[]) {
  const titles = new Map<string, Set<string>>()
  for (const { title, texts } of notices)
    for (const text of texts) titles.set(text, (titles.get(text) ?? new Set()).add(title))
  const parts = [...titles].map(([text, named]) => `${[...named].join('\n')}\n\n${text}`)
  return ['Kestova comes with the work of others, on these terms.', ...parts].join(`\n\n${'-'.repeat(80)}\n\n`)
}

/** The folder of the package that contains this file, even if the packages are linked from another place. */
function packageOf(file: string) {
  const place = /node_modules[\\/](.*[\\/]node_modules[\\/])?(@[^\\/]+[\\/])?[^\\/]+/.exec(file)?.[0]
  return place && join(root, place)
}

/** Writes `licences.txt` beside the built client, with the licences of everything that client and host use. */
export function licences(): Plugin {
  return {
    name: 'licences',
    apply: 'build',
    generateBundle(_, bundle) {
      const files = Object.values(bundle).flatMap((part) =>
        part.type === 'chunk' ? part.moduleIds : part.originalFileNames,
      )
      const notices = noticesFor(files.flatMap((file) => packageOf(file) ?? []))
      for (const { title, texts } of notices)
        if (!texts.length) this.warn(`${title}: players get it without the text of its licence`)
      this.emitFile({ type: 'asset', fileName: 'licences.txt', source: asPage(notices) })
    },
  }
}

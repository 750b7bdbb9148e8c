import { existsSync } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { basename, dirname, extname, join, parse, resolve } from 'node:path'
import { escapeMarkup } from '../../../shared/escape-markup.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import type { FileFilter } from '../runtime.ts'
import type { QuestionOptions } from './questions.ts'

export interface FileChooserOptions {
  kind: 'file' | 'files' | 'folder' | 'save'
  title: string
  startIn: string
  /** The text of the button that confirms the choice. */
  button?: string | undefined
  /** Lets people name a folder that is still to be made. */
  takesNewFolder?: boolean | undefined
  /** The name that a file to be saved starts with. */
  suggestedName?: string | undefined
  filters?: readonly FileFilter[] | undefined
  /** Shortcuts to folders. */
  places: Readonly<Record<'home' | 'videos' | 'pictures', string>>
  texts: SystemTexts['chooser']
}

const STYLE = /* css */ `
main { display: flex; gap: 16px; flex: 1; min-height: 0; }
nav { display: flex; flex-direction: column; gap: 4px; width: 148px; flex: none; }
nav button, .list button, .list label { display: flex; gap: 12px; align-items: center; width: 100%; min-height: 36px; padding: 0 12px; border-radius: 8px; }
nav button, .list button { background: none; font-weight: inherit; text-align: start; }
nav button:hover, .list button:hover, .list label:hover { background: var(--inner); }
nav button.here { background: var(--inner); color: var(--accent); }
.list { flex: 1; overflow: auto; scrollbar-width: thin; scrollbar-color: var(--line) transparent; border: 1px solid var(--border); border-radius: 12px; padding: 4px; }
.list label { cursor: pointer; }
.list label:has(:checked) { outline: 2px solid var(--accent); outline-offset: -2px; }
.list label > span, .list button > span { flex: 1; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.list small { color: var(--faint); font-size: 12px; }
.folder::before { content: ''; width: 12px; height: 9px; background: var(--accent); clip-path: polygon(0 0, 5px 0, 5px 3px, 100% 3px, 100% 100%, 0 100%); }
.list input { appearance: none; width: 12px; height: 12px; background: var(--line); }
.list input:checked { background: var(--accent); }
.empty { padding: 24px; text-align: center; }
.name { flex: 1; height: 36px; padding: 0 12px; border: 1px solid var(--line); border-radius: 8px; background: var(--page); color: var(--text); font: inherit; }
.path { color: var(--faint); direction: rtl; text-align: left; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.path.taken { color: var(--warning); }
.list button:not(.folder)::before { content: ''; width: 12px; }
.buttons .quiet { margin-left: 0; }
`

const VERBS = { file: 'open', files: 'open', folder: 'openFolder', save: 'save' } as const
const MAX_ENTRIES = 2000

interface Entry {
  name: string
  path: string
  isFolder: boolean
  size: number
}

/** Leads into a folder. Not a link, because the browser writes a link's address over the window's corner. */
const wayTo = (path: string, content: string, look = '') =>
  `<button class="${look}" name="to" value="${escapeMarkup(path)}">${content}</button>`

const sizeText = (bytes: number) =>
  bytes < 1e6
    ? `${Math.ceil(bytes / 1e3)} kB`
    : bytes < 1e9
      ? `${(bytes / 1e6).toFixed(1)} MB`
      : `${(bytes / 1e9).toFixed(1)} GB`

async function entriesOf(folder: string, accepts: (name: string) => boolean): Promise<Entry[]> {
  const found = await readdir(folder).catch(() => [])
  const visible = found.filter((name) => !name.startsWith('.')).slice(0, MAX_ENTRIES)
  const entries = await Promise.all(
    visible.map(async (name) => {
      const path = join(folder, name)
      const file = await stat(path).catch(() => undefined)
      return file && { name, path, isFolder: file.isDirectory(), size: file.size }
    }),
  )
  return entries
    .filter((entry) => entry !== undefined)
    .filter(({ isFolder, name }) => isFolder || accepts(name))
    .toSorted((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name))
}

const drives = async () => (process.platform === 'win32' ? (await import('./drives.windows.ts')).listDrives() : ['/'])

/** A name, not a path: what is typed cannot leave the folder that the page shows. */
function typedName(form: URLSearchParams) {
  const name = basename(form.get('name')?.trim() ?? '')
  return name === '.' || name === '..' ? '' : name
}

/**
 * A page for choosing files or folders. Each folder that the player opens is a page of its own. Answers the chosen
 * paths.
 */
export function fileChooserQuestion(options: FileChooserOptions): QuestionOptions<readonly string[]> {
  const {
    kind,
    title,
    texts,
    button = texts[VERBS[kind]],
    takesNewFolder,
    filters = [],
    places,
    suggestedName = '',
  } = options
  const extensions = filters.flatMap((filter) => filter.extensions.map((extension) => `.${extension.toLowerCase()}`))
  const accepts = (name: string) =>
    kind !== 'folder' &&
    (extensions.length === 0 || extensions.includes('.*') || extensions.includes(extname(name).toLowerCase()))
  const folderOf = (form: URLSearchParams) => resolve(form.get('to') ?? form.get('in') ?? options.startIn)

  const row = ({ name, path, isFolder, size }: Entry) => {
    const text = `<span>${escapeMarkup(name)}</span>`
    if (isFolder) return wayTo(path, text, 'folder')
    if (kind === 'save') {
      return `<button name="take" value="${escapeMarkup(name)}">${text}<small>${sizeText(size)}</small></button>`
    }
    const input = `<input type="${kind === 'files' ? 'checkbox' : 'radio'}" name="file" value="${escapeMarkup(path)}">`
    return `<label>${input}${text}<small>${sizeText(size)}</small></label>`
  }

  function fileToSave(form: URLSearchParams) {
    const name = typedName(form)
    if (name === '') return undefined
    const extension = extensions[0] !== undefined && extname(name) === '' ? extensions[0] : ''
    return join(folderOf(form), name + extension)
  }

  async function render(form: URLSearchParams) {
    const folder = folderOf(form)
    const entries = await entriesOf(folder, accepts)
    const rooms = [
      { name: texts.home, path: places.home },
      { name: texts.videos, path: places.videos },
      { name: texts.pictures, path: places.pictures },
      ...(await drives()).map((path) => ({ name: path === '/' ? texts.computer : path, path })),
    ]
    const navigation = rooms.map(({ name, path }) => wayTo(path, escapeMarkup(name), path === folder ? 'here' : ''))
    const up = parse(folder).root === folder ? '' : wayTo(dirname(folder), '<span>..</span>', 'folder')
    const list = entries.length > 0 ? entries.map(row).join('') : `<p class="empty">${escapeMarkup(texts.empty)}</p>`
    const nameFields = {
      save: `<input class="name" name="name" value="${escapeMarkup(form.get('take') ?? form.get('name') ?? suggestedName)}" aria-label="${escapeMarkup(title)}" autofocus>`,
      folder: takesNewFolder
        ? `<input class="name" name="name" placeholder="${escapeMarkup(texts.newFolder)}" aria-label="${escapeMarkup(texts.newFolder)}">`
        : '',
      file: '',
      files: '',
    }
    const path = form.get('do') === 'choose' && kind === 'save' ? fileToSave(form) : undefined
    const taken = path && `<input type="hidden" name="replace" value="${escapeMarkup(path)}">`
    const note = taken ? `<bdi>${escapeMarkup(texts.taken.replace('{name}', () => basename(path)))}</bdi>` : undefined
    return {
      title,
      body: `<body><h1>${escapeMarkup(title)}</h1>
<form style="display: contents"><button name="do" value="choose" hidden></button>
<input type="hidden" name="in" value="${escapeMarkup(folder)}">
<main><nav>${navigation.join('')}</nav><div class="list">${up}${list}</div></main>
${taken ?? ''}<p class="path ${taken ? 'taken' : ''}">${note ?? `<bdi>${escapeMarkup(folder)}</bdi>`}</p>
<div class="buttons"><button class="quiet" name="do" value="cancel" data-cancel>${escapeMarkup(texts.cancel)}</button>
${nameFields[kind]}<button class="next" name="do" value="choose">${escapeMarkup(button)}</button></div></form>`,
      style: STYLE,
    }
  }

  return {
    window: {
      width: 760,
      height: 560,
      frameless: true,
      alwaysOnTop: true,
      skipTaskbar: true,
      backgroundColor: '#0a0a0a',
    },
    render,
    read(form) {
      if (form.get('do') === 'cancel') return []
      if (form.get('do') !== 'choose') return undefined
      if (kind === 'folder') return [join(folderOf(form), typedName(form))]
      if (kind !== 'save') return form.has('file') ? form.getAll('file') : undefined
      const path = fileToSave(form)
      const isTaken = path !== undefined && existsSync(path) && form.get('replace') !== path
      return path === undefined || isTaken ? undefined : [path]
    },
    unanswered: [],
  }
}

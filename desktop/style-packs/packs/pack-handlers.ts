/*
 * Answers the template calls of the bridge by checking loosely typed arguments, passing them to
 * the store and shaping the results. It also moves templates through file dialogs, and reduces an
 * answer of the service to the entries that can be used before the store syncs with it. Read,
 * write and sync errors are logged here and reach the caller as a reason, not as an exception.
 */
import { readFile, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { CommunityPacks, PackChange, stylePacks } from '../../../shared/bridge/style-packs.ts'
import { defined } from '../../../shared/defined.ts'
import { isRecord } from '../../../shared/is-record.ts'
import { MAX_STYLE_PACK_BYTES } from '../../../shared/style-packs/pack-text.ts'
import type { Dialogs } from '../../runtime/runtime.ts'
import type { StylePackStore } from './pack-store.ts'

export interface StylePackHandlersOptions {
  store: StylePackStore
  dialogs: Dialogs
  documentsFolder: string
  /** The player kept a template of their own making. */
  onSaved(): void
}

const FILTERS = [{ name: 'Template', extensions: ['yaml', 'yml'] }]

/**
 * A value of the wrong type becomes an empty string. As an id that fails the store's pattern, so
 * the call ends as `not-found`.
 */
const text = (value: unknown) => (typeof value === 'string' ? value : '')
const isWhole = (value: unknown): value is number => Number.isInteger(value)
const isNamed = (value: unknown): value is string => typeof value === 'string' && value !== ''

/**
 * Answers a list of one or none, for `flatMap`. The id and a whole version number are required; a
 * bad author or listed version costs just that field.
 */
function savedEntry(entry: unknown): CommunityPacks['saved'] {
  const { packId, versionNumber, listedVersionNumber, author, removed, definition } = isRecord(entry) ? entry : {}
  if (!isNamed(packId) || !isWhole(versionNumber)) return []
  const optional = defined({
    listedVersionNumber: isWhole(listedVersionNumber) ? listedVersionNumber : undefined,
    author: typeof author === 'string' ? author : undefined,
  })
  // Only a real `true` counts as removed. The definition passes unchecked, as the copies validate
  // it when they turn it into text.
  return [{ packId, versionNumber, ...optional, removed: removed === true, definition }]
}

/**
 * Picks its two fields by name, so a definition sent along with a published entry is left behind.
 */
function ownEntry(entry: unknown): CommunityPacks['published'] {
  const { packId, sourcePackId } = isRecord(entry) ? entry : {}
  return isNamed(packId) && isNamed(sourcePackId) ? [{ packId, sourcePackId }] : []
}
const forkEntry = (entry: unknown): CommunityPacks['forks'] =>
  ownEntry(entry).map((own) => ({ ...own, definition: isRecord(entry) ? entry['definition'] : undefined }))

/** Leaves out entries that say too little; nothing for what is no answer of the service. */
export function cleanCommunitySyncInput(input: unknown): CommunityPacks | undefined {
  const { saved, published, forks } = isRecord(input) ? input : {}
  // All three lists must be there. If a missing `saved` passed for an empty one, the sync would
  // delete the copies on this computer.
  if (!Array.isArray(saved) || !Array.isArray(published) || !Array.isArray(forks)) return undefined
  return {
    saved: saved.flatMap(savedEntry),
    published: published.flatMap(ownEntry),
    forks: forks.flatMap(forkEntry),
  }
}

export function stylePackHandlers(options: StylePackHandlersOptions): Handlers<typeof stylePacks> {
  const { store, dialogs, documentsFolder, onSaved } = options

  async function load(packId: string) {
    const loaded = await store.load(text(packId))
    if (!loaded.ok) return loaded
    const { pack, source, builtin } = loaded.document
    return { ok: true, id: pack.id, source, builtin } as const
  }

  // `onSaved` runs after the store has answered with success, so a refused or unwritten template
  // does not set it off.
  async function noting(change: Promise<PackChange>) {
    const result = await change
    if (result.ok) onSaved()
    return result
  }

  return {
    list: async () => ({ packs: await store.list() }),
    get: load,
    export: load,
    save: (source) => noting(store.save(text(source))),
    remove: (packId) => store.remove(text(packId)),
    duplicate: (packId) => store.duplicate(text(packId)),
    createFromTemplate: (templateId, name) => store.createFromTemplate(text(templateId), text(name)),
    createPackFromSource: (source) => noting(store.createFromSource(text(source))),
    renamePack: (packId, name) => store.rename(text(packId), text(name)),
    import: (source) => store.import(text(source)),

    async importPackFile() {
      // No chosen path means that the player closed the dialog.
      const [path] = await dialogs.open({ kind: 'file', filters: FILTERS })
      if (!path) return { ok: false, reason: 'cancelled' }
      try {
        // The size is checked before reading, so that a huge file is not loaded into memory just
        // to be refused.
        if ((await stat(path)).size > MAX_STYLE_PACK_BYTES) return { ok: false, reason: 'too-large' }
        // The `await` matters: without it a rejected import would get past the `catch` below.
        return await store.import(await readFile(path, 'utf8'))
      } catch (error) {
        console.warn('[stylepacks] could not read an imported pack', error)
        return { ok: false, reason: 'unreadable' }
      }
    },

    async exportPackFile(packId) {
      // Loads by id like `get`, so templates of the program and copies from the service can be
      // exported as well.
      const loaded = await load(packId)
      if (!loaded.ok) return loaded
      const suggestedPath = join(documentsFolder, `${loaded.id}.yaml`)
      const file = await dialogs.save({ suggestedPath, filters: FILTERS })
      if (!file) return { ok: false, reason: 'cancelled' }
      try {
        await writeFile(file, loaded.source)
        return { ok: true, file }
      } catch (error) {
        console.warn('[stylepacks] could not write an exported pack', error)
        return { ok: false, reason: 'write-failed' }
      }
    },

    async syncCommunity(packs) {
      const cleaned = cleanCommunitySyncInput(packs)
      if (!cleaned) return { ok: false, reason: 'invalid' }
      try {
        // The store throws when a file cannot be written, and the `catch` turns that into
        // `write-failed`.
        return { ok: true, ...(await store.syncCommunity(cleaned)) }
      } catch (error) {
        console.warn('[stylepacks] community sync failed', error)
        return { ok: false, reason: 'write-failed' }
      }
    },
  }
}

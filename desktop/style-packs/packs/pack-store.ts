/*
 * Joins three sources of templates under one set of ids: texts built into the program, copies from
 * the service in a subfolder, and the player's own YAML files. Changes run one after another in a
 * queue; listing and loading do not wait for it. A new or changed template is parsed, given its id
 * or name within its text, and then written by one function that refuses ids the player may not
 * use. Ties between ids of the service and local ids are kept beside the files, so that a
 * published template keeps its id even when its file is gone.
 */
import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type {
  CommunityPacks,
  CommunitySyncDone,
  PackChange,
  PackLoadFailure,
  StylePackSummary,
} from '../../../shared/bridge/style-packs.ts'
import { defined } from '../../../shared/defined.ts'
import { type Refused, refused } from '../../../shared/refused.ts'
import { type StylePack, textOf } from '../../../shared/style-packs/pack.ts'
import { loadStylePackYaml } from '../../../shared/style-packs/pack-text.ts'
import { createQueue } from '../../../shared/turns.ts'
import { replaceFile } from '../../files/replace-file.ts'
import { builtinPacks } from './builtin-packs.ts'
import { createCommunityCopies, type TakeFork } from './community-copies.ts'
import { invalidPack, rewritePackIdentity } from './pack-identity.ts'
import { copyIdOf, freeId, isCommunityId, isSystemId, slugOf } from './pack-ids.ts'
import { createPackTies } from './pack-ties.ts'

export interface StylePackDocument {
  pack: StylePack
  /** As it is stored. */
  source: string
  /** It cannot be changed, as it came with the program or from the service. */
  builtin: boolean
}

/** The templates on this computer: those of the program, those saved from the service, and the player's own. */
export interface StylePackStore {
  list(): Promise<StylePackSummary[]>
  load(id: string): Promise<{ ok: true; document: StylePackDocument } | PackLoadFailure>
  save(source: string): Promise<PackChange>
  remove(id: string): Promise<{ ok: true } | Refused<'not-found' | 'builtin' | 'write-failed'>>
  duplicate(id: string): Promise<PackChange>
  createFromTemplate(templateId: string, name: string): Promise<PackChange>
  createFromSource(source: string): Promise<PackChange>
  rename(id: string, name: string): Promise<PackChange>
  import(source: string): Promise<PackChange>
  /** Fails when a file cannot be written. */
  syncCommunity(packs: CommunityPacks): Promise<CommunitySyncDone>
}

const ENDING = '.yaml'
/**
 * Takes 1 to 64 characters: groups of lower-case letters and digits with single hyphens between
 * them. `kill-feed` passes; `a--b`, `-a` and `../good` do not. Check an id from outside against
 * this before making a path of it.
 */
const PACK_ID = /^(?=.{1,64}$)[a-z0-9]+(-[a-z0-9]+)*$/

const notFound = refused('not-found')
const readOnly = refused('builtin')
const notWritten = refused('write-failed')

type More = Pick<Partial<StylePackSummary>, 'id' | 'builtin' | 'updatedAtMs' | 'community'>

/**
 * `more` comes last, so a caller can replace the id from the text and the `builtin` flag.
 */
const summaryOf = (pack: StylePack, more: More): StylePackSummary => ({
  ...defined({ id: pack.id, name: pack.name, description: pack.description }),
  elementCount: pack.elements.length,
  triggerCount: pack.triggers.length,
  perVideoTexts: pack.elements.flatMap((element) => {
    const text = textOf(element)
    return text?.perVideo ? [{ id: element.id, name: element.name, placeholder: text.content }] : []
  }),
  builtin: false,
  ...more,
})

/** Reads a file anew only when it has changed: to read hundreds holds up the whole program. */
function createSummaries() {
  const known = new Map<string, { mtimeMs: number; summary: StylePackSummary }>()
  return async (path: string, more: More): Promise<StylePackSummary> => {
    const { mtimeMs } = await stat(path)
    let last = known.get(path)
    // Also true for a path not seen before, where `last` is undefined. If parsing throws, nothing
    // is stored, so a damaged file is tried again at the next listing.
    if (last?.mtimeMs !== mtimeMs) {
      const pack = loadStylePackYaml(await readFile(path, 'utf8'))
      last = { mtimeMs, summary: summaryOf(pack, { updatedAtMs: mtimeMs }) }
      known.set(path, last)
    }
    // Added outside the stored summary, because the details of a copy can change in the index
    // while its file stays the same.
    return { ...last.summary, ...more }
  }
}

/** A damaged template does not keep the others from being shown. */
async function listed(read: () => StylePackSummary | Promise<StylePackSummary>, what = 'a pack') {
  // Takes a function rather than a promise, so that an error thrown while a built-in text is
  // parsed is caught here too.
  try {
    return [await read()]
  } catch (error) {
    console.warn(`[stylepacks] ${what} could not be read`, error)
    return []
  }
}

/**
 * Used for listing as well as writing, so a file that the store would not write under its name is
 * not shown as the player's own either.
 */
const mayBeOwn = (id: string) => PACK_ID.test(id) && !isSystemId(id) && !isCommunityId(id)

export function createStylePackStore({ folder }: { folder: string }): StylePackStore {
  const community = createCommunityCopies({ folder: join(folder, 'community') })
  const ties = createPackTies({ path: join(folder, 'service-ids.json') })
  const readSummary = createSummaries()
  // Two changes at once could choose the same free id.
  const inTurn = createQueue()

  const pathOf = (id: string) => (isCommunityId(id) ? community.pathOf(id) : join(folder, id + ENDING))
  // Ids of the program and names of devices are taken even though no file exists for them.
  const isTaken = (id: string) => isSystemId(id) || existsSync(pathOf(id))
  /** A new template must not pass for a published one whose file is gone. */
  const isSpokenFor = (id: string) => isTaken(id) || ties.isTied(id)

  async function load(id: string): ReturnType<StylePackStore['load']> {
    if (!PACK_ID.test(id)) return notFound
    // The text of a template that came with the program; it wins over a file with the same id.
    const ownText = builtinPacks.get(id)
    if (ownText === undefined && !existsSync(pathOf(id))) return notFound
    try {
      const source = ownText ?? (await readFile(pathOf(id), 'utf8'))
      const builtin = ownText !== undefined || isCommunityId(id)
      const pack = loadStylePackYaml(source)
      // A file that was copied or renamed by hand still has its old id within.
      const read = pack.id === id ? { pack, source } : rewritePackIdentity(source, id)
      return { ok: true, document: { ...read, builtin } }
    } catch (error) {
      return invalidPack(error)
    }
  }

  async function write(source: string, pack: StylePack): Promise<PackChange> {
    // The last gate before the player's folder: ids of the program, of the service or of a wrong
    // form end here, whichever method asked.
    if (!mayBeOwn(pack.id)) return readOnly
    const path = pathOf(pack.id)
    try {
      await mkdir(folder, { recursive: true })
      await replaceFile(path, source)
      // The time is read after the file was replaced, so it matches what a later listing finds.
      return { ok: true, summary: summaryOf(pack, { updatedAtMs: (await stat(path)).mtimeMs }) }
    } catch (error) {
      console.warn('[stylepacks] failed to write a style pack', error)
      return notWritten
    }
  }

  /** Writes what `read` makes; a template that breaks a rule is refused with its issues. */
  async function writeChecked(read: () => { source: string; pack: StylePack }): Promise<PackChange> {
    let checked
    try {
      checked = read()
    } catch (error) {
      return invalidPack(error)
    }
    return write(checked.source, checked.pack)
  }

  // Does not ask whether the id is taken: saving replaces the player's own template of that id.
  const save = (source: string) => writeChecked(() => ({ source, pack: loadStylePackYaml(source) }))

  const takeFork: TakeFork = async ({ packId, sourcePackId }, textAs) => {
    // A fork tied earlier keeps its id, so a second try after a failed write aims at the same
    // file. Otherwise a free one is found: with `kill-feed` taken, the fork becomes `kill-feed-2`.
    const id = ties.localIds[packId] ?? freeId(slugOf(sourcePackId), isSpokenFor)
    // Comes before the tie, so a definition that does not validate leaves no id reserved.
    const source = textAs(id)
    if (source === undefined) return 'refused'
    // First, so that a copy whose file was written just before the power went does not come twice.
    await ties.tie(packId, id)
    // An id chosen just now was free, so this is the case of an earlier tie whose file is already
    // there. It is left as it is, with any changes the player made.
    if (isTaken(id)) return 'taken'
    // Calls the inner `save`, as this already runs within the turn of the sync; the public one
    // would queue behind that turn.
    const kept = await save(source)
    if (kept.ok) return 'taken'
    return kept.reason === 'write-failed' ? 'not-written' : 'refused'
  }

  // The source may be of any kind, read-only ones included, since just the result has to be the
  // player's own. The free id is looked up inside `writeChecked`, so a failed rewrite comes back
  // as issues.
  async function derive(id: string, rewrite: (from: StylePackDocument) => ReturnType<typeof rewritePackIdentity>) {
    const loaded = await load(id)
    return loaded.ok ? writeChecked(() => rewrite(loaded.document)) : loaded
  }

  return {
    async list() {
      const builtins = [...builtinPacks.values()].map((source) =>
        listed(() => summaryOf(loadStylePackYaml(source), { builtin: true })),
      )
      // An entry of the index whose file is missing is passed over without a warning.
      const copies = Object.entries(community.index)
        .filter(([id]) => existsSync(pathOf(id)))
        .map(([id, entry]) => listed(() => readSummary(pathOf(id), { community: entry }), 'a community pack'))
      // Before the first save the folder may not exist; that counts as no templates.
      const names = await readdir(folder).catch(() => [])
      // The id comes from the file name and replaces the one within, so a file copied by hand
      // shows up as its own template.
      const own = names
        .filter((name) => name.endsWith(ENDING))
        .map((name) => name.slice(0, -ENDING.length))
        .filter(mayBeOwn)
        .map((id) => listed(() => readSummary(pathOf(id), { id })))
      // Everything is read side by side, but the order stays: program, service, then the player's
      // own. `flat` drops the empty lists that damaged templates leave.
      return (await Promise.all([...builtins, ...copies, ...own])).flat()
    },
    load,
    save: (source) => inTurn(() => save(source)),

    remove: (id) =>
      inTurn(async () => {
        // Nothing is parsed here, so a damaged template can be removed too.
        if (!PACK_ID.test(id)) return notFound
        if (builtinPacks.has(id)) return readOnly
        if (!existsSync(pathOf(id))) return notFound
        if (isCommunityId(id)) {
          await community.remove(id)
          return { ok: true }
        }
        try {
          await rm(pathOf(id))
          return { ok: true }
        } catch (error) {
          console.warn('[stylepacks] failed to delete a style pack', error)
          return notWritten
        }
      }),

    duplicate: (id) =>
      inTurn(() =>
        derive(id, ({ source, pack }) => {
          // The id of a copy holds the long id of the service, so the name serves as base:
          // `Shared` gives `shared-copy`. Others build on their id, as `neon` gives `neon-copy`.
          const base = isCommunityId(pack.id) ? slugOf(pack.name) : pack.id
          return rewritePackIdentity(source, copyIdOf(base, isSpokenFor), `${pack.name} copy`)
        }),
      ),

    createFromTemplate: (templateId, name) =>
      inTurn(() =>
        derive(templateId, ({ source }) => rewritePackIdentity(source, freeId(slugOf(name), isSpokenFor), name)),
      ),

    // The id within the text is ignored; the new one is made from the name.
    createFromSource: (source) =>
      inTurn(() =>
        writeChecked(() => rewritePackIdentity(source, freeId(slugOf(loadStylePackYaml(source).name), isSpokenFor))),
      ),

    rename: (id, name) =>
      inTurn(async () => {
        const loaded = await load(id)
        if (!loaded.ok) return loaded
        if (loaded.document.builtin) return readOnly
        // The id stays, and with it the file and any tie to the service; only the name changes.
        return writeChecked(() => rewritePackIdentity(loaded.document.source, id, name))
      }),

    import: (source) =>
      inTurn(() =>
        writeChecked(() => {
          const pack = loadStylePackYaml(source)
          // The prefix belongs to copies from the service, so such a file gets an id from its
          // name.
          if (isCommunityId(pack.id)) return rewritePackIdentity(source, freeId(slugOf(pack.name), isSpokenFor))
          // Asks for a file, not for a tie: the player's own file may come back under a published
          // id whose file is gone. Only when a copy is needed must its id be free of ties as well.
          return isTaken(pack.id) ? rewritePackIdentity(source, copyIdOf(pack.id, isSpokenFor)) : { source, pack }
        }),
      ),

    syncCommunity: (packs) =>
      inTurn(async () => {
        const { published, forks } = packs
        // Before the new copies, which must not get their ids.
        await ties.tieByIds([...published, ...forks.filter(({ packId }) => community.knowsFork(packId))])
        const counts = await community.sync(packs, takeFork)
        // Read after the sync, so that it includes the ids `takeFork` has just tied.
        return { ...counts, localIds: ties.localIds }
      }),
  }
}

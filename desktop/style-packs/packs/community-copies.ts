/*
 * Keeps a folder of template copies from the service, one YAML file for each copy, beside an
 * `index.json` that describes them and remembers which forks were offered. A sync starts from the
 * service's full list: it writes the copies, deletes the files that are no longer listed, passes
 * new forks to a callback, and writes the index last. A step that throws therefore leaves the old
 * index in place, and the next sync goes over the same entries again.
 */
import { existsSync } from 'node:fs'
import { mkdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { stringify } from 'yaml'
import { z } from 'zod'
import type { CommunityCopy, CommunityPacks } from '../../../shared/bridge/style-packs.ts'
import { isRecord } from '../../../shared/is-record.ts'
import { loadStylePackYaml, MAX_STYLE_PACK_BYTES, stylePackByteLength } from '../../../shared/style-packs/pack-text.ts'
import { createJsonFile } from '../../files/json-file.ts'
import { replaceFile } from '../../files/replace-file.ts'
import { COMMUNITY_PREFIX } from './pack-ids.ts'

/** Copies of the templates that the player saved on the service. They can be used, but not changed. */
export interface CommunityCopies {
  /** By the id of the copy. */
  readonly index: Readonly<Record<string, CommunityCopy>>
  pathOf(id: string): string
  remove(id: string): Promise<void>
  /** Whether this copy was offered before: it comes only once. */
  knowsFork(packId: string): boolean
  /** Brings the copies in line with the service. Fails when a file cannot be written. */
  sync(packs: CommunityPacks, takeFork: TakeFork): Promise<{ saved: number; forks: number; skipped: number }>
}

type Fork = CommunityPacks['forks'][number]
/** Takes a template that the player copied on the service among their own. `textAs` answers its text with an id. */
export type TakeFork = (
  fork: Fork,
  textAs: (id: string) => string | undefined,
) => Promise<'taken' | 'refused' | 'not-written'>

interface Index {
  packs: Record<string, CommunityCopy>
  /** Forks that were offered once, oldest first. */
  forks: string[]
}

/**
 * The id from the service becomes part of a file name, so nothing but this lower-case form gets
 * through; an id with a slash or a dot is skipped.
 */
const uuid = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/

/**
 * A missing or mistyped `removed` falls back to false, while a wrong type in another field makes
 * the whole entry fail.
 */
const copy = z.object({
  packId: z.string(),
  versionNumber: z.int(),
  listedVersionNumber: z.int().exactOptional(),
  author: z.string().exactOptional(),
  removed: z.boolean().catch(false),
})

/**
 * Works entry by entry: one that fails the schema is dropped and the others stay. Anything that is
 * not a record gives an empty index.
 */
function parseIndex(stored: unknown): Index {
  const { packs, forks } = isRecord(stored) ? stored : {}
  const entries = Object.entries(isRecord(packs) ? packs : {}).flatMap(([id, entry]) => {
    const { data } = copy.safeParse(entry)
    return data ? [[id, data] as const] : []
  })
  return {
    packs: Object.fromEntries(entries),
    forks: Array.isArray(forks) ? forks.filter((fork) => typeof fork === 'string') : [],
  }
}

/** A template as text; nothing for a definition that is none. */
function communityPackText(definition: unknown, id: string): string | undefined {
  if (!isRecord(definition)) return undefined
  // `id` is spread last, so it replaces the one in the definition. A line width of 0 keeps long
  // texts from being folded.
  const source = stringify({ ...definition, id }, { lineWidth: 0 })
  if (stylePackByteLength(source) > MAX_STYLE_PACK_BYTES) return undefined
  try {
    loadStylePackYaml(source)
    return source
  } catch (error) {
    console.warn('[stylepacks] a community pack did not validate', error)
    return undefined
  }
}

const readText = (path: string) => readFile(path, 'utf8').catch(() => undefined)

export function createCommunityCopies({ folder }: { folder: string }): CommunityCopies {
  const file = createJsonFile<Index>({
    path: join(folder, 'index.json'),
    parse: parseIndex,
    empty: () => ({ packs: {}, forks: [] }),
    warn: (message, error) => console.warn(`[stylepacks] ${message}`, error),
  })
  const pathOf = (id: string) => join(folder, `${id}.yaml`)

  async function writeIndex(change: (now: Index) => Index) {
    // The change runs here for the comparison and is also handed to `update`, so it must have no
    // side effects.
    if (isDeepStrictEqual(change(file.current), file.current)) return
    if (!(await file.update(change))) throw new Error('the list of community packs could not be written')
  }

  async function keepCopy(id: string, source: string) {
    // An unchanged file keeps its modification time, by which the store decides whether to parse
    // it again.
    if ((await readText(pathOf(id))) === source) return
    await mkdir(folder, { recursive: true })
    await replaceFile(pathOf(id), source)
  }

  return {
    get index() {
      return file.current.packs
    },
    pathOf,
    knowsFork: (packId) => file.current.forks.includes(packId),

    async remove(id) {
      // The file goes first: if that throws, the index still lists the copy.
      await rm(pathOf(id))
      await writeIndex(({ packs, forks }) => {
        const { [id]: _gone, ...others } = packs
        return { packs: others, forks }
      })
    },

    async sync({ saved, forks }, takeFork) {
      const counts = { saved: 0, forks: 0, skipped: 0 }
      const packs: Index['packs'] = {}
      // The definition is split off, so the index holds just the details and the YAML file holds
      // the template.
      for (const { definition, ...entry } of saved) {
        const id = COMMUNITY_PREFIX + entry.packId
        const source = uuid.test(entry.packId) ? communityPackText(definition, id) : undefined
        if (source === undefined) {
          counts.skipped++
          continue
        }
        await keepCopy(id, source)
        packs[id] = entry
        counts.saved++
      }
      // Goes by the index of the previous sync. A copy that was skipped above is not in `packs`
      // either, so its older file goes too.
      for (const id of Object.keys(file.current.packs))
        if (!(id in packs) && existsSync(pathOf(id))) await rm(pathOf(id), { force: true })

      const known = new Set(file.current.forks)
      for (const fork of forks) {
        if (!uuid.test(fork.packId) || known.has(fork.packId)) continue
        const taken = await takeFork(fork, (id) => communityPackText(fork.definition, id))
        // A refused fork is remembered like a taken one; one that could not be written stays
        // unknown and is offered again at the next sync.
        if (taken !== 'not-written') known.add(fork.packId)
        counts[taken === 'taken' ? 'forks' : 'skipped']++
      }
      await writeIndex(() => ({ packs, forks: [...known] }))
      return counts
    },
  }
}

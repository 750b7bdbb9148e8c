import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import { notFound, Refusal } from '../http/refusal.ts'
import type { Files } from '../media/files.ts'
import type { MediaTool } from '../media/media-tool.ts'
import { builtInSounds } from './built-in-sounds.ts'
import { keepSound } from './keep-sound.ts'
import type { KestovaSound } from './records.ts'
import { madeSoundFile } from './samples.ts'

export type KestovaSounds = ReturnType<typeof createKestovaSounds>
type NewSound = Pick<KestovaSound, 'slug' | 'name' | 'category'>

const fileFor = (id: string) => `kestova-sounds/${id}/${randomUUID()}.m4a`

const sampleSounds = (): KestovaSound[] =>
  Object.entries(builtInSounds).map(([slug, { name, category, seconds }], place) => ({
    id: `kestova-sound-${place + 1}`,
    slug,
    name,
    category,
    active: true,
    file: madeSoundFile(slug),
    durationMs: seconds * 1000,
    place,
  }))

/**
 * The built-in sounds in every player's library. Templates contain their slugs, so they are retired instead of deleted.
 */
export function createKestovaSounds({ store, files, tool }: { store: Store; files: Files; tool: MediaTool }) {
  const sounds = store.table<KestovaSound>('kestova-sounds', ({ id }) => id, sampleSounds)

  const all = () => sounds.all().toSorted((a, b) => a.place - b.place)
  const find = (slug: string) => sounds.find((sound) => sound.slug === slug)

  function existing(id: string) {
    const sound = sounds.get(id)
    if (!sound) throw notFound('sound')
    return sound
  }

  return {
    /** Sorted as in the library, including retired sounds. */
    all,
    /** Also finds retired sounds, because templates still play them. */
    find,
    async add(sound: NewSound, upload: File) {
      const refuseTaken = () => {
        if (find(sound.slug)) throw new Refusal(409, 'SLUG_TAKEN', 'There is a sound with this slug')
      }
      refuseTaken()
      const id = randomUUID()
      const file = fileFor(id)
      const { durationMs } = await keepSound(upload, file, { files, tool })
      refuseTaken() // another upload may have taken the name meanwhile
      return sounds.put({ ...sound, id, file, durationMs, active: true, place: (all().at(-1)?.place ?? -1) + 1 })
    },
    change: (id: string, fields: Partial<Pick<KestovaSound, 'name' | 'category' | 'active'>>) =>
      sounds.put({ ...existing(id), ...fields }),
    /** The new file gets its own name, because browsers keep the old one in their cache. */
    async replaceFile(id: string, upload: File) {
      existing(id)
      const file = fileFor(id)
      const { durationMs } = await keepSound(upload, file, { files, tool })
      const { file: old } = existing(id)
      const changed = sounds.put({ ...existing(id), file, durationMs })
      await files.remove(old)
      return changed
    },
    reorder(ids: readonly string[]) {
      const isWhole = ids.length === sounds.all().length && new Set(ids).size === ids.length
      if (!isWhole || !ids.every((id) => sounds.get(id)))
        throw new Refusal(409, 'LIST_CHANGED', 'The library has other sounds by now')
      for (const [place, id] of ids.entries()) sounds.change(id, { place })
      return all()
    },
  }
}

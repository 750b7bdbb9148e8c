import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { patched, type Patch } from '../../../shared/defined.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import { createJsonFile, type JsonFile } from '../../files/json-file.ts'
import { pathWithEnding } from '../../files/name-length.ts'
import { foreignFields, parseClipManifest } from './parse-manifest.ts'

/** Texts and styles are typed; one write holds what came within this time. */
const PATCH_DELAY_MS = 400

/** One file of facts a clip, given by the clip's path. */
export interface ClipManifests {
  read(clip: string): ClipManifest | undefined
  write(clip: string, manifest: ClipManifest): Promise<boolean>
  /** Lays fields over the stored manifest; nothing for a clip without one. */
  patch(clip: string, patch: Patch<ClipManifest>): Promise<ClipManifest | undefined>
  /** Like `patch`, written a moment later together with what else came. `read` sees it at once. */
  schedulePatch(clip: string, patch: Patch<ClipManifest>): void
  /** Writes what waits, of one clip or of all. */
  flush(clip?: string): Promise<void>
  /** Gives a clip that has none a first manifest; answers the one that counts. */
  seed(clip: string, facts: { capturedAt: string; durationSec: number }): Promise<ClipManifest | undefined>
  copy(from: string, to: string, patch?: Patch<ClipManifest>): Promise<ClipManifest | undefined>
  remove(clip: string): Promise<void>
  /** The manifest as it was before the clip's first edit, kept as long as the clip's original. */
  readParked(clip: string): ClipManifest | undefined
  /** Nothing takes the parked manifest away. */
  park(clip: string, manifest: ClipManifest | undefined): Promise<boolean>
}

type StoredManifest = ClipManifest | undefined

const mainName = (clip: string) => pathWithEnding(basename(clip), '.json')
const parkedName = (clip: string) => pathWithEnding(basename(clip), '.json.original')

export function createClipManifests({ userData }: { userData: string }): ClipManifests {
  const folder = join(userData, 'kestova-manifests')
  const files = new Map<string, JsonFile<StoredManifest>>()
  const waiting = new Map<string, { patch: Patch<ClipManifest>; timer: NodeJS.Timeout }>()

  const pathOf = (fileName: string) => join(folder, fileName)
  function fileOf(clip: string, fileName: string): JsonFile<StoredManifest> {
    const known = files.get(fileName)
    if (known) return known
    const file = createJsonFile<StoredManifest>({
      path: pathOf(fileName),
      parse(stored) {
        const manifest = parseClipManifest(stored, clip)
        if (!manifest) throw new TypeError('the file holds no manifest')
        return manifest
      },
      empty: () => undefined,
      warn: (message, error, during) => console.warn(`[manifest] failed to ${during} a clip manifest:`, message, error),
    })
    files.set(fileName, file)
    return file
  }
  const main = (clip: string) => fileOf(clip, mainName(clip))
  const parked = (clip: string) => fileOf(clip, parkedName(clip))

  async function drop(fileName: string) {
    files.delete(fileName)
    await rm(pathOf(fileName), { force: true }).catch((error: unknown) =>
      console.warn('[manifest] failed to delete a clip manifest', error),
    )
  }

  function read(clip: string) {
    const stored = main(clip).current
    const pending = waiting.get(basename(clip))
    return stored && pending ? patched(stored, pending.patch) : stored
  }

  async function store(clip: string, change: (now: StoredManifest) => ClipManifest) {
    const ok = await main(clip).update((now) => ({ ...change(now), clipBasename: basename(clip) }))
    return ok ? main(clip).current : undefined
  }

  async function flushOne(name: string) {
    const pending = waiting.get(name)
    if (!pending) return
    clearTimeout(pending.timer)
    waiting.delete(name)
    if (main(name).current) await store(name, (now) => patched(now as ClipManifest, pending.patch))
  }

  async function patch(clip: string, change: Patch<ClipManifest>) {
    await flushOne(basename(clip))
    if (!main(clip).current) return undefined
    return store(clip, (now) => patched(now as ClipManifest, change))
  }

  async function write(clip: string, manifest: ClipManifest) {
    await flushOne(basename(clip))
    return Boolean(await store(clip, (now) => ({ ...foreignFields(now ?? {}), ...manifest })))
  }

  return {
    read,
    write,
    patch,
    schedulePatch(clip, change) {
      const name = basename(clip)
      const pending = waiting.get(name)
      clearTimeout(pending?.timer)
      const timer = setTimeout(() => void flushOne(name), PATCH_DELAY_MS)
      waiting.set(name, { patch: { ...pending?.patch, ...change }, timer })
    },
    async flush(clip) {
      await Promise.all((clip ? [basename(clip)] : [...waiting.keys()]).map(flushOne))
    },
    async seed(clip, { capturedAt, durationSec }) {
      const stored = read(clip)
      // A manifest that cannot be read now may be readable tomorrow.
      if (stored || existsSync(pathOf(mainName(clip)))) return stored
      return store(clip, () => ({
        manifestVersion: 2,
        clipBasename: basename(clip),
        capture: { capturedAt, durationSec, origin: 'manual', seeded: true },
        tracks: {},
        moments: [],
        captions: [],
      }))
    },
    async copy(from, to, change = {}) {
      const manifest = read(from)
      return manifest && store(to, () => patched(manifest, change))
    },
    async remove(clip) {
      clearTimeout(waiting.get(basename(clip))?.timer)
      waiting.delete(basename(clip))
      await Promise.all([drop(mainName(clip)), drop(parkedName(clip))])
    },
    readParked: (clip) => parked(clip).current,
    async park(clip, manifest) {
      if (manifest) return parked(clip).write({ ...manifest, clipBasename: basename(clip) })
      await drop(parkedName(clip))
      return true
    },
  }
}

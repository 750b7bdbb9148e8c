import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { patched, type Patch } from '../../../shared/defined.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import { createTurns, type Turns } from '../../../shared/turns.ts'
import { cameraTracks } from '../../files/camera-tracks.ts'
import { pathInside } from '../../files/folders.ts'
import { createJsonFile, type JsonFile } from '../../files/json-file.ts'
import { clipName, type MediaFolders } from '../../files/media-folders.ts'
import { moveFile } from '../../files/move-file.ts'
import { pathWithEnding } from '../../files/name-length.ts'
import { withCameraTrack } from './cut-manifest.ts'
import { foreignFields, parseClipManifest } from './parse-manifest.ts'

/** A patch, or a function that makes one from the present manifest; it returns undefined to change nothing. */
export type ManifestChange = Patch<ClipManifest> | ((now: ClipManifest) => Patch<ClipManifest> | undefined)

/**
 * One file for each clip, found by the clip's path. `patch` waits for the clip's turn in `turns`. `write` and the
 * others don't: where an edit may be running, the caller must have the turn.
 */
export interface ClipManifests {
  read(clip: string): ClipManifest | undefined
  write(clip: string, manifest: ClipManifest): Promise<boolean>
  /** Lays fields over the stored manifest; nothing for a clip without one. */
  patch(clip: string, change: ManifestChange): Promise<ClipManifest | undefined>
  /** Gives a clip that has none a first manifest; answers the one that counts. */
  seed(clip: string, facts: { capturedAt: string; durationSec: number }): Promise<ClipManifest | undefined>
  copy(from: string, to: string): Promise<ClipManifest | undefined>
  /** To be called when the clip itself has moved. */
  move(from: string, to: string): Promise<void>
  remove(clip: string): Promise<void>
  /** The manifest as it was before the clip's first edit, kept as long as the clip's original. */
  readParked(clip: string): ClipManifest | undefined
  /** Undefined deletes the parked manifest. */
  park(clip: string, manifest: ClipManifest | undefined): Promise<boolean>
}

type StoredManifest = ClipManifest | undefined

export function createClipManifests({
  userData,
  folders,
  turns = createTurns(),
}: {
  userData: string
  folders: Pick<MediaFolders, 'clips'>
  turns?: Turns
}): ClipManifests {
  const folder = join(userData, 'kestova-manifests')
  const tracks = cameraTracks({ userData, folders })
  const files = new Map<string, JsonFile<StoredManifest>>()

  const nameOf = (clip: string) => clipName(folders, clip)
  const mainName = (clip: string) => pathWithEnding(nameOf(clip), '.json')
  const parkedName = (clip: string) => pathWithEnding(nameOf(clip), '.json.original')

  const pathOf = (fileName: string) => join(folder, fileName)
  const isOwnFile = (path: string) => [userData, folders.clips].some((own) => pathInside(own, path) !== undefined)
  /** Turns the stored, relative path of the camera's recording into a full one. Paths to other places are dropped. */
  function placed(manifest: ClipManifest) {
    const { micSidecarWav: voice } = manifest.tracks
    const kept = !voice || isOwnFile(voice) ? manifest.tracks : patched(manifest.tracks, { micSidecarWav: undefined })
    return withCameraTrack({ ...manifest, tracks: kept }, tracks.fromStored)
  }
  function fileOf(clip: string, fileName: string): JsonFile<StoredManifest> {
    const known = files.get(fileName)
    if (known) return known
    const file = createJsonFile<StoredManifest>({
      path: pathOf(fileName),
      parse(stored) {
        const manifest = parseClipManifest(stored, clip)
        if (!manifest) throw new TypeError('the file holds no manifest')
        return placed(manifest)
      },
      format: (manifest) => manifest && withCameraTrack(manifest, tracks.toStored),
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

  const read = (clip: string) => main(clip).current

  async function store(clip: string, change: (now: StoredManifest) => ClipManifest) {
    const ok = await main(clip).update((now) => placed({ ...change(now), clipBasename: basename(clip) }))
    return ok ? main(clip).current : undefined
  }

  const patch = (clip: string, change: ManifestChange) =>
    turns.take(clip, async () => {
      const now = read(clip)
      const latest = now && (typeof change === 'function' ? change(now) : change)
      return latest && store(clip, (stored) => patched(stored as ClipManifest, latest))
    })

  return {
    read,
    write: async (clip, manifest) =>
      Boolean(await store(clip, (now) => ({ ...foreignFields(now ?? {}), ...manifest }))),
    patch,
    async seed(clip, { capturedAt, durationSec }) {
      const stored = read(clip)
      // A manifest that can't be read now isn't replaced: it may be readable later.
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
    async copy(from, to) {
      const manifest = read(from)
      return manifest && store(to, () => manifest)
    },
    async move(from, to) {
      for (const fileName of [mainName, parkedName]) {
        files.delete(fileName(from))
        files.delete(fileName(to))
        if (existsSync(pathOf(fileName(from)))) await moveFile(pathOf(fileName(from)), pathOf(fileName(to)))
      }
    },
    async remove(clip) {
      await Promise.all([drop(mainName(clip)), drop(parkedName(clip))])
    },
    readParked: (clip) => parked(clip).current,
    async park(clip, manifest) {
      if (manifest) return parked(clip).write(placed({ ...manifest, clipBasename: basename(clip) }))
      await drop(parkedName(clip))
      return true
    },
  }
}

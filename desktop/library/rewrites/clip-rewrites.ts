import { randomUUID } from 'node:crypto'
import { mkdir, rm } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { patched, type Patch } from '../../../shared/defined.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { ClipEdit, ClipMarker, EditProblem, EditRefusal, LibraryClip } from '../../../shared/records/library.ts'
import { fingerprint } from '../../files/file-print.ts'
import { isDiskFull } from '../../files/free-bytes.ts'
import { stagingOfEdits } from '../../files/media-folders.ts'
import { workFileOf } from '../../files/video-names.ts'
import { micTracks } from '../../media/sound/mic-remix.ts'
import { probeStreams } from '../../media/tool/probe-streams.ts'
import type { Filmstrips } from '../edits/filmstrips.ts'
import { isOwn, type LibraryCore } from '../library-core.ts'
import { parseKeptOriginal, parseMarkers, type KeptOriginal } from '../list/clip-index.ts'
import { parseClipManifest } from '../manifests/parse-manifest.ts'
import { ownClipId } from '../sources/own-clips.ts'
import { createGuardedSwap } from './guarded-swap.ts'
import type { KeptOriginals } from './kept-originals.ts'

/** What is known of a clip and changes together with its file. */
export interface ClipFacts {
  markers: ClipMarker[]
  original?: KeptOriginal | undefined
  manifest?: ClipManifest | undefined
  /** The manifest that comes back with the original. */
  parked?: ClipManifest | undefined
  /** The clip's new mark; without it the clip stays marked as it is. */
  muted?: boolean | undefined
}

export interface Rewrite {
  /** Writes the new file, or answers the path of one that is there already. */
  make: (output: string, signal: AbortSignal) => Promise<string | void>
  /** Whether the clip's present file is kept as its original, unless it has one. */
  keep: 'first-original' | 'nothing'
  /** The facts that go with the new file. `original` is there when the clip has one or gets one now. */
  change: (facts: ClipFacts) => ClipFacts
  /** What is answered when the new file cannot be made. */
  failure: EditProblem
}

/** The one way in which the library rewrites a clip's file. */
export interface ClipRewrites {
  rewrite(clip: LibraryClip, rewrite: Rewrite): Promise<ClipEdit>
  /**
   * Finishes edits that the last run left half done. To be called before anything is listed. When it returns false, no
   * leftovers may be deleted yet.
   */
  recover(): Promise<boolean>
  /** While this is true, the clip's file may be missing for a moment, or be newer than what is known of it. */
  isUnderWay(clipPath: string): boolean
  /** Finds out again which stream holds the microphone alone. */
  reprobeMicTrack(clipPath: string): Promise<void>
}

/** Thrown by `make` with a reason that is shown to the player as it is. */
export class EditRefused extends Error {
  readonly problem: EditProblem

  constructor(problem: EditProblem) {
    super(problem)
    this.problem = problem
  }
}

export const refused = (message: EditProblem): EditRefusal => ({ ok: false, message })

const DISK_FULL = 'disk full'
/** The message, unless the error is that of a full disk: players can do something about that. */
export const refusedBy = (error: unknown, message: EditProblem) => refused(isDiskFull(error) ? DISK_FULL : message)

/** A name that no clip has had. */
export const newClipStem = (now: number) => `kestova-clip-${now}-${randomUUID().slice(0, 8)}`

const FAILURES = {
  undone: 'could not replace original',
  'no-room': DISK_FULL,
  waiting: 'edit not finished',
} as const

function parseFacts(stored: unknown, clipPath: string): ClipFacts {
  const facts = stored as Partial<Record<keyof ClipFacts, unknown>>
  return {
    markers: parseMarkers(facts.markers) ?? [],
    original: parseKeptOriginal(facts.original),
    manifest: parseClipManifest(facts.manifest, clipPath),
    parked: parseClipManifest(facts.parked, clipPath),
    muted: typeof facts.muted === 'boolean' ? facts.muted : undefined,
  }
}

export function createClipRewrites(
  core: Pick<
    LibraryCore,
    | 'access'
    | 'clips'
    | 'cloud'
    | 'ffmpegPath'
    | 'folders'
    | 'index'
    | 'ledger'
    | 'locks'
    | 'manifests'
    | 'now'
    | 'turns'
    | 'written'
  >,
  originals: KeptOriginals,
  filmstrips: Pick<Filmstrips, 'settle' | 'forget'>,
): ClipRewrites {
  const { access, clips, cloud, folders, index, locks, manifests, turns } = core

  const guarded = createGuardedSwap<ClipFacts>({
    clipsFolder: folders.clips,
    journalFolders: [folders.staging, folders.formerStaging],
    newJournals: () => stagingOfEdits(folders),
    parseFacts,
    async storeFacts(clipPath, { markers, original, manifest, parked, muted }) {
      const file = fingerprint(clipPath)
      const stored = await Promise.all([
        index.patch(clipPath, {
          markers: markers.length > 0 ? markers : undefined,
          original,
          file,
          ...(muted !== undefined && { muted: muted || undefined }),
        }),
        manifest ? manifests.write(clipPath, manifest) : true,
        // A parked manifest that couldn't be read is left alone as long as there is an original.
        parked || !original ? manifests.park(clipPath, parked) : true,
      ])
      if (muted !== undefined) clips.update(ownClipId(clipPath), { muted })
      return stored.every(Boolean)
    },
    onRecovered: core.ledger.markStale,
  })

  function factsOf(clipPath: string, keeps: boolean): ClipFacts {
    const { markers = [], original = originals.of({ filePath: clipPath })?.record } = index.read(clipPath) ?? {}
    const manifest = manifests.read(clipPath)
    if (!keeps) return { markers, original, manifest, parked: manifests.readParked(clipPath) }
    const savedAt = new Date(core.now()).toISOString()
    return { markers, original: { savedAt, markers }, manifest, parked: manifest }
  }

  /** Which stream of a clip's file holds the microphone alone; none when nothing is known of the clip's capture. */
  async function findMicStream(clipPath: string, file = clipPath) {
    const { capture } = manifests.read(clipPath) ?? {}
    const ffmpeg = core.ffmpegPath()
    const probe = ffmpeg && capture && !capture.seeded ? await probeStreams(ffmpeg, file) : undefined
    return micTracks(probe)?.micIndex
  }

  async function reprobeMicTrack(clipPath: string) {
    try {
      const micStreamIndex = await findMicStream(clipPath)
      const { tracks } = manifests.read(clipPath) ?? {}
      if (tracks && tracks.micStreamIndex !== micStreamIndex)
        await manifests.patch(clipPath, { tracks: patched(tracks, { micStreamIndex }) })
    } catch (error) {
      console.warn('[media] could not re-probe the clip mic track', error)
    }
  }

  /** Answers where the new file is, or why there is none. */
  async function makeFile(output: string, { make, failure }: Rewrite, signal: AbortSignal) {
    try {
      await mkdir(stagingOfEdits(folders), { recursive: true })
      return { file: (await make(output, signal)) ?? output }
    } catch (error) {
      await removeWork(output)
      if (error instanceof EditRefused) return refused(error.problem)
      if (!signal.aborted) console.warn(`[media] ${failure}`, error)
      return refusedBy(error, failure)
    }
  }

  async function run(clip: LibraryClip, rewrite: Rewrite, signal: AbortSignal): Promise<ClipEdit> {
    const { id, filePath } = clip
    await filmstrips.settle(id)
    const output = workFileOf(join(stagingOfEdits(folders), newClipStem(core.now()) + extname(filePath)))
    const made = await makeFile(output, rewrite, signal)
    if (!('file' in made)) return made
    const micStreamIndex = await findMicStream(filePath, made.file)
    const outcome = await turns.take(filePath, async () => {
      // Another clip may have got this name meanwhile. It must not be replaced.
      if (!index.isCurrent(filePath)) return 'undone'
      // For clips that weren't recorded here, only the file's own time tells when they were made. The new file has
      // another, so it is noted now.
      if (!index.read(filePath)?.capturedAt) await index.patch(filePath, { capturedAt: clip.capturedAt })
      const keeps = rewrite.keep === 'first-original' && !originals.of(clip)
      const facts = rewrite.change(factsOf(filePath, keeps))
      const tracks = facts.manifest && patched(facts.manifest.tracks, { micStreamIndex })
      return guarded.swap({
        clip: filePath,
        next: made.file,
        ...(keeps && { original: originals.pathFor(filePath) }),
        facts: tracks ? changeManifest(facts, { tracks }) : facts,
      })
    })
    if (outcome === 'undone' || outcome === 'no-room') await removeWork(output)
    else filmstrips.forget(id)
    if (outcome !== 'done') return refused(FAILURES[outcome])
    await cloud.rewritten(clip)
    // Still under the lock: the next edit must know the clip as it is now.
    await core.written()
    return { ok: true, clipId: id }
  }

  return {
    async rewrite(clip, rewrite) {
      if (!isOwn(clip) || !(await access.isAllowed(clip.filePath))) return refused('file unavailable')
      const edit = await locks.run(clip.id, (signal) => run(clip, rewrite, signal))
      if (edit && !index.isCurrent(clip.filePath)) await core.written() // scans pass over a clip that is being edited
      return edit ?? refused('trim already in progress')
    },
    recover: guarded.recover,
    isUnderWay: (clipPath) => locks.isHeld(ownClipId(clipPath)) || guarded.isOpen(clipPath),
    reprobeMicTrack,
  }
}

const removeWork = (path: string) => rm(path, { force: true }).catch(() => {}) // the next start's sweep takes it

/** Lays fields over the record of the kept original; does nothing for a clip without one. */
export const changeOriginal = (facts: ClipFacts, patch: Patch<KeptOriginal>): ClipFacts => ({
  ...facts,
  original: facts.original && patched(facts.original, patch),
})

export const changeManifest = (facts: ClipFacts, patch: Patch<ClipManifest>): ClipFacts => ({
  ...facts,
  manifest: facts.manifest && patched(facts.manifest, patch),
})

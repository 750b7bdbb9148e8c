import { defined } from '../../../shared/defined.ts'
import type { LibraryClip, LibrarySummary, PendingClip } from '../../../shared/records/library.ts'
import { hasDesktopCapture } from '../../platform/desktop-capture-by-system.ts'
import { isOwn, newestFirst, ofOtherPlayer, type LibraryCore } from '../library-core.ts'
import type { ClipSource } from '../sources/clip-source.ts'
import { markId, takeOverMarkIds } from './mark-id.ts'
import { sameFileKey, type ProcessingJobs } from './processing.ts'

/** What the client lists. Answers come from the last scan alone. */
export interface ClipList {
  /** Newest first, without the hidden ones. */
  getClips(): LibraryClip[]
  getPendingClips(): PendingClip[]
  /** Scans the sources. Scans run one after another. */
  refresh(): Promise<void>
  summary(): Promise<LibrarySummary>
  /** The folders of all sources that may be read. */
  watchPaths(): Promise<readonly string[]>
  /** The title that a clip came with, where it isn't the player's own capture. */
  readonly sourceTitles: { get(id: string): string | undefined }
}

interface Parts {
  sources: readonly ClipSource[]
  processing: Pick<ProcessingJobs, 'list'>
  /** Whether a clip's file may be missing for a moment, because an edit is putting another in its place. */
  isUnderWay: (clipPath: string) => boolean
  /** Runs before every scan, and never beside one. */
  prepare: () => Promise<void>
}

/** A folder that the player has added may hold the library itself, whose clips are then found twice. */
function withoutOwnTwice(clips: readonly LibraryClip[]) {
  const own = new Set(clips.filter(isOwn).map(({ filePath }) => sameFileKey(filePath)))
  return clips.filter((clip) => isOwn(clip) || !own.has(sameFileKey(clip.filePath)))
}

async function scanSource(source: ClipSource) {
  try {
    return { folders: await source.folders(), found: await source.scan() }
  } catch (error) {
    console.warn(`[media] source ${source.id} scan failed`, error)
    return { folders: [], found: [] }
  }
}

export function createClipList(
  core: Pick<LibraryCore, 'access' | 'accountKey' | 'clips' | 'index' | 'ledger' | 'settings'>,
  { sources, processing, isUnderWay, prepare }: Parts,
): ClipList {
  const { access, accountKey, clips, index, ledger, settings } = core
  const sourceTitles = new Map<string, string>()
  let stampedFor: string | undefined
  let running = Promise.resolve()
  let queued: Promise<void> | undefined

  const readableSources = () =>
    sources.filter(({ firstParty }) => firstParty || settings.read().clipsConsent === 'enabled')

  function withChoices(found: readonly LibraryClip[]): LibraryClip[] {
    const { hiddenClipIds, mutedClipIds, importedClipTitles = {} } = settings.read()
    const [hidden, muted] = [new Set(hiddenClipIds), new Set(mutedClipIds)]
    return found.map((clip) => {
      if (isOwn(clip)) return clip
      sourceTitles.set(clip.id, clip.title)
      const mark = markId(clip)
      const ownTitle = Object.hasOwn(importedClipTitles, mark) && importedClipTitles[mark]
      return defined({
        ...clip,
        muted: muted.has(mark),
        hidden: hidden.has(mark) || undefined,
        title: ownTitle || clip.title,
      })
    })
  }

  /** Writes into the records what depends on who is signed in: the clips' copies in the cloud, and whose they are. */
  function stamp(found: readonly LibraryClip[]) {
    const account = accountKey()
    const entryOf = index.reader()
    const cloudIds = ledger.match(found)
    void ledger.follow(cloudIds, found)
    stampedFor = account
    clips.replace(
      found.map((clip) => {
        const cloudClipId = cloudIds.get(clip.id)
        const isOthers = isOwn(clip) ? ofOtherPlayer(entryOf(clip.filePath)?.owner, account) : undefined
        if (clip.cloudClipId === cloudClipId && clip.ofOtherPlayer === isOthers) return clip
        return defined({ ...clip, cloudClipId, ofOtherPlayer: isOthers })
      }),
    )
  }

  /** Clips whose file is being replaced right now stay as they were listed. */
  function withEdited(found: readonly LibraryClip[]) {
    const paths = new Set(found.map(({ filePath }) => filePath))
    const edited = clips.all.filter((clip) => isOwn(clip) && !paths.has(clip.filePath) && isUnderWay(clip.filePath))
    return [...edited, ...found]
  }

  async function scan() {
    if (!hasDesktopCapture) return
    const withChanges = clips.beginScan()
    await prepare().catch((error: unknown) => console.error('[media] the clips folder could not be put right', error))
    const scans = await Promise.all(
      readableSources().map(async (source) => ({ source, ...(await scanSource(source)) })),
    )
    for (const { found } of scans) await takeOverMarkIds(found, settings)
    sourceTitles.clear()
    const found = scans.flatMap((each) => withChoices(each.found))
    access.setRoots(scans.flatMap(({ folders }) => folders))
    stamp(withChanges(withEdited(withoutOwnTwice(found))))
  }

  function refresh(): Promise<void> {
    // A scan that waits for its turn will also find what this caller has changed, so it is shared.
    queued ??= running = running
      .catch(() => {})
      .then(() => {
        queued = undefined
        return scan()
      })
    return queued
  }

  /** What is being done to which file; the job begun last counts. */
  const stagesByFile = () =>
    new Map(processing.list().flatMap(({ filePath, stage }) => (filePath ? [[sameFileKey(filePath), stage]] : [])))

  return {
    sourceTitles,
    refresh,
    getClips() {
      if (!hasDesktopCapture) return []
      if (accountKey() !== stampedFor) stamp(clips.all)
      const links = new Map(ledger.links().map((link) => [link.path, link]))
      const stages = stagesByFile()
      return clips.all
        .filter(({ hidden }) => !hidden)
        .map((clip) => {
          const stage = stages.size > 0 ? stages.get(sameFileKey(clip.filePath)) : undefined
          const link = clip.cloudClipId ? links.get(clip.filePath) : undefined
          if (!stage && !link) return clip
          const cloudStale = link?.staleSince === undefined ? undefined : (true as const)
          return defined({ ...clip, processing: stage, cloudStale, cloudLinkedAt: link?.linkedAt })
        })
        .toSorted(newestFirst)
    },
    getPendingClips() {
      if (!hasDesktopCapture) return []
      return processing.list().flatMap(({ id, stage, startedAtMs, filePath, sourceClipId }) => {
        const file = filePath && sameFileKey(filePath)
        const clip = file ? clips.all.find((each) => sameFileKey(each.filePath) === file) : undefined
        return clip?.hidden ? [] : [defined({ id, stage, startedAtMs, clipId: clip?.id, sourceClipId })]
      })
    },
    async summary() {
      const counts = new Map<string, number>()
      for (const { sourceId } of clips.all) counts.set(sourceId, (counts.get(sourceId) ?? 0) + 1)
      return {
        supported: hasDesktopCapture,
        sources: await Promise.all(
          sources.map(async (source) => {
            const folders = await source.folders().catch(() => [])
            return {
              sourceId: source.id,
              sourceName: source.displayName,
              detected: folders.length > 0,
              clipCount: counts.get(source.id) ?? 0,
              folders: [...folders],
            }
          }),
        ),
        totalClips: clips.all.length,
      }
    },
    async watchPaths() {
      if (!hasDesktopCapture) return []
      const paths = await Promise.all(readableSources().map((source) => source.watchPaths().catch(() => [])))
      return paths.flat()
    },
  }
}

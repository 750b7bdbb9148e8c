import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { z } from 'zod'
import { defined, patched } from '../../../shared/defined.ts'
import { clampTitle } from '../../../shared/moments.ts'
import { parseJson } from '../../../shared/parse-json.ts'
import { isAbove8K } from '../../../shared/pictures/limits.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { CloudDownload } from '../../../shared/records/library.ts'
import { captureTimestamp, safeCaptureName } from '../../files/capture-names.ts'
import { fetchFile } from '../../files/fetch-file.ts'
import { createJsonFile } from '../../files/json-file.ts'
import { workFileOf } from '../../files/video-names.ts'
import { clampCuesToClip, MAX_CUES } from '../../media/captions/caption-cues.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { probeStreams, videoSize } from '../../media/tool/probe-streams.ts'
import { isPlainId } from '../../service/service-api.ts'
import { markersFromMoments } from '../captures/capture-intake.ts'
import type { NewClips } from '../edits/new-clips.ts'
import type { LibraryCore } from '../library-core.ts'
import type { ClipEntry } from '../list/clip-index.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import { ownClipId } from '../sources/own-clips.ts'
import { parseClipManifest, withoutForeignFields } from '../manifests/parse-manifest.ts'
import type { CloudRecords, CloudRow } from './cloud-records.ts'
import type { FetchCompanions } from './fetch-companions.ts'
import { SHARED_ORIGIN } from './link-search.ts'

/** Brings clips from the cloud into the player's library. */
export interface CloudDownloads {
  download(cloudClipId: string): Promise<CloudDownload>
  /** Reads the cloud library; with `wanted`, fetches what others have shared since the last time. */
  pullShared(wanted: boolean, onRows: (rows: readonly CloudRow[]) => Promise<void>): Promise<CloudDownload[]>
}

const TOOL_CHECK_MS = 10_000

const isShared = ({ origin }: CloudRow) => origin === SHARED_ORIGIN

function fileNameOf(row: CloudRow, date: Date) {
  const { title = 'clip', sharedByDisplayName = 'Shared', render } = row
  const names = isShared(row) ? [sharedByDisplayName, title] : [title]
  return `${[...names.map(safeCaptureName), captureTimestamp(date)].join(' - ')}${render ? '-styled' : ''}.mp4`
}

/** More than any real clip has. There must be a limit, because every list of clips carries them. */
const MAX_MOMENTS = 500

/**
 * The usable part of a friend's manifest: moments within the film, and not too many, as every start reads them. Names
 * of further recordings are dropped. Those files weren't sent, and the same name here would be one of the player's own.
 */
function fromFriend(manifest: ClipManifest, filmSec: number | undefined): ClipManifest {
  const { capture, captions, game, moments, tracks } = manifest
  const durationSec = filmSec ?? capture.durationSec
  const lastSec = durationSec > 0 ? durationSec : Infinity
  return defined({
    ...withoutForeignFields(manifest),
    capture: { ...capture, durationSec },
    game: game?.name === undefined ? game : { ...game, name: clampTitle(game.name) },
    moments: moments.filter(({ atSec }) => atSec >= 0 && atSec <= lastSec).slice(0, MAX_MOMENTS),
    captions: clampCuesToClip(captions.slice(0, MAX_CUES), lastSec),
    tracks: patched(tracks, { facecam: undefined, micSidecarWav: undefined }),
  })
}

function manifestOf(row: CloudRow, clipPath: string, filmSec: number | undefined): ClipManifest | undefined {
  const stored = parseJson(row.manifest ?? '')
  const hasFacts = z.looseObject({ capture: z.looseObject({}) }).safeParse(stored).success
  const manifest = hasFacts ? parseClipManifest(stored, clipPath) : undefined
  return manifest && isShared(row) ? fromFriend(manifest, filmSec) : manifest
}

function entryOf(
  { cloudClipId, title, gameName, capturedAt, ugc }: CloudRow,
  manifest: ClipManifest | undefined,
): ClipEntry {
  const time = [capturedAt, manifest?.capture.capturedAt].find((each) => Number.isFinite(Date.parse(each ?? '')))
  const markers = markersFromMoments(manifest?.moments ?? [])
  return defined({
    cloudClipId,
    title: title && clampTitle(title),
    game: gameName ?? manifest?.game?.name,
    capturedAt: time && new Date(time).toISOString(),
    markers: markers.length > 0 ? markers : undefined,
    ugc: ugc && { ...defined(ugc), platform: 'ROBLOX' as const },
  })
}

export interface CloudDownloadsParts {
  newClips: Pick<NewClips, 'add' | 'freePath'>
  fetchCompanions: FetchCompanions
  originals: Pick<KeptOriginals, 'pathFor'>
  records: Pick<CloudRecords, 'get' | 'list'>
  userData: string
  isSignedIn: () => boolean
}

export function createCloudDownloads(
  core: Pick<
    LibraryCore,
    | 'accountKey'
    | 'cameraTracks'
    | 'ffmpegPath'
    | 'folders'
    | 'index'
    | 'isToolSafe'
    | 'ledger'
    | 'locks'
    | 'manifests'
    | 'now'
  >,
  { newClips, fetchCompanions, originals, records, userData, isSignedIn }: CloudDownloadsParts,
): CloudDownloads {
  const { cameraTracks, ffmpegPath, folders, index, isToolSafe, ledger, locks, manifests, now } = core
  const running = new Set<string>()
  /** A shared clip that the player has deleted must not come back. */
  const fetchedShares = createJsonFile<readonly string[]>({
    path: join(userData, 'shared-clip-downloads.json'),
    parse: (stored) => z.array(z.string()).parse(stored),
    empty: () => [],
    warn: (message, error, during) => console.warn(`[media] failed to ${during} the shared downloads:`, message, error),
  })

  const noteShare = (cloudClipId: string) => fetchedShares.update((ids) => [...new Set([...ids, cloudClipId])])

  /** A small file can hold a film that fills the computer's memory as soon as the library shows it. */
  async function isTooLargeToShow(film: string) {
    const ffmpeg = ffmpegPath()
    const probe = ffmpeg ? await probeStreams(ffmpeg, film) : undefined
    const size = probe && videoSize(probe)
    return size !== undefined && isAbove8K(size)
  }

  /** Notes that a clip has arrived. */
  async function settle(row: CloudRow, path: string, isSameAccount: () => boolean) {
    const { cloudClipId } = row
    if (isSameAccount()) await ledger.link(path, cloudClipId)
    if (isShared(row)) await noteShare(cloudClipId)
  }

  /** Finds a clip that was downloaded just before a crash, and not noted yet. */
  function findArrived({ cloudClipId }: CloudRow) {
    return Object.entries(index.entries())
      .filter(([, entry]) => entry.cloudClipId === cloudClipId)
      .map(([name]) => join(folders.clips, name))
      .find(existsSync)
  }

  async function fetchClip(row: CloudRow): Promise<CloudDownload> {
    const { cloudClipId, clipUrl = '' } = row
    if (isShared(row) && !isToolSafe()) {
      console.warn('[media] a shared clip cannot come before the newer media tool is there')
      return { cloudClipId, ok: false, reason: 'fetch-failed' }
    }
    const owner = core.accountKey()
    const isSameAccount = ledger.watchAccount()
    const workFile = workFileOf(join(folders.staging, `${cloudClipId}.mp4`))
    try {
      await fetchFile(clipUrl, workFile)
    } catch (error) {
      console.warn('[media] a cloud clip could not be downloaded', error)
      return { cloudClipId, ok: false, reason: 'fetch-failed' }
    }
    if (isShared(row) && (await isTooLargeToShow(workFile))) {
      console.warn('[media] a shared clip was left out: its picture is larger than 8K')
      await rm(workFile, { force: true })
      await noteShare(cloudClipId) // else it would be fetched again and again
      return { cloudClipId, ok: false, reason: 'fetch-failed' }
    }
    const filmSec = await readDuration(workFile)
    // No `await` between finding a free path and locking it: another download may be looking for one, too.
    const path = newClips.freePath(folders.clips, fileNameOf(row, new Date(now())))
    const manifest = manifestOf(row, path, filmSec)
    async function add(signal: AbortSignal) {
      // Written before the clip is moved into place, so that a crash leaves no clip without its manifest.
      if (manifest) await manifests.write(path, manifest)
      const entry = entryOf(row, manifest)
      const original = isShared(row)
        ? undefined
        : await fetchCompanions(cloudClipId, { path, markers: entry.markers }, signal)
      const clip = { name: basename(path), stem: workFile, workFile }
      return newClips.add(clip, { ...entry, owner, original }, () => settle(row, path, isSameAccount))
    }
    const added = await locks.run(ownClipId(path), add)?.catch((error: unknown) => {
      console.warn('[media] not all that belongs to a cloud clip could be downloaded', error)
      return 'fetch-failed' as const
    })
    if (typeof added === 'object') return { cloudClipId, ok: true, path }
    await Promise.all([
      rm(workFile, { force: true }),
      rm(originals.pathFor(path), { force: true }),
      cameraTracks.remove(path),
      manifests.remove(path),
    ])
    return { cloudClipId, ok: false, reason: added ?? 'write-failed' }
  }

  /** One download a clip at a time. */
  async function once(cloudClipId: string, findRow: () => Promise<CloudRow | undefined>): Promise<CloudDownload> {
    if (!isSignedIn() || !isPlainId(cloudClipId)) return { cloudClipId, ok: false, reason: 'fetch-failed' }
    if (running.has(cloudClipId)) return { cloudClipId, ok: false, reason: 'already-held' }
    running.add(cloudClipId)
    try {
      const row = await findRow()
      return row?.cloudClipId === cloudClipId
        ? await fetchClip(row)
        : { cloudClipId, ok: false, reason: 'fetch-failed' }
    } finally {
      running.delete(cloudClipId)
    }
  }

  /** A call waits for a media tool that may read strangers' films. */
  let isWaitingForTool = false

  const pullShared: CloudDownloads['pullShared'] = async (wanted, onRows) => {
    if (!isSignedIn()) return []
    const startedAt = now()
    const isSameAccount = ledger.watchAccount()
    const { rows, complete } = await records.list()
    if (!isSameAccount()) return []
    if (complete) await ledger.prune(new Set(rows.map(({ cloudClipId }) => cloudClipId)), startedAt)
    await onRows(rows).catch((error: unknown) => console.warn('[media] cloud clips could not be linked', error))
    if (!wanted || isWaitingForTool) return []
    if (!isToolSafe()) {
      isWaitingForTool = true
      while (!isToolSafe()) await wait(TOOL_CHECK_MS, undefined, { ref: false })
      isWaitingForTool = false
      return pullShared(wanted, onRows) // the addresses of the films may have run out
    }
    const results: CloudDownload[] = []
    for (const row of rows) {
      if (!isShared(row) || row.mediaKind === 'IMAGE' || fetchedShares.current.includes(row.cloudClipId)) continue
      const arrived = findArrived(row)
      if (arrived) await settle(row, arrived, isSameAccount)
      else results.push(await once(row.cloudClipId, async () => row))
    }
    return results
  }

  return { download: (cloudClipId) => once(cloudClipId, () => records.get(cloudClipId)), pullShared }
}

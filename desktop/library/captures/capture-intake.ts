import { basename } from 'node:path'
import { defined, type Patch } from '../../../shared/defined.ts'
import { clipTitle, markerCategoryOf, markerLabelOf, wholeHeadline } from '../../../shared/moments.ts'
import type { ClipManifest, ManifestMoment } from '../../../shared/records/clip-manifest.ts'
import type { ClipExperience, ClipMarker } from '../../../shared/records/library.ts'
import { cleanMarkerLabel } from '../edits/clip-texts.ts'
import type { ClipEntry } from '../list/clip-index.ts'
import {
  buildCaptureManifest,
  clipTimeWindow,
  type ClipWindow,
  type GameMatch,
  type GameSession,
} from '../manifests/capture-manifest.ts'
import type { FinishedCapture } from './finish-capture.ts'

export interface CaptureRequest {
  /** The recorder's file. */
  stagedPath: string
  replayDurationMs?: number
  /** When the recorder's buffer began; like `requestedAtMs` in epoch milliseconds. */
  startTimeEpochMs?: number
  requestedAtMs: number
  targetSec: number
  origin: 'auto' | 'manual'
  /** The headline of an automatic clip. */
  event?: string
  /** The recorder writes the microphone to a stream of its own. */
  isolatedMicArmed?: boolean
}

interface ClipGame {
  name: string
  program?: string
  /** The player has chosen this game for the program. */
  picked?: boolean
}

/** Who knows something about the new clip. Each may fail without costing the clip. */
export interface CaptureWitnesses {
  /** The key of the account that is signed in. */
  currentPlayer?(): string | undefined
  currentSession(): GameSession | undefined
  currentMatch(): GameMatch | undefined
  currentUgc?(): ClipExperience | undefined
  /** The recorder's file was there. One that was moved away in time is cut once more, and only that one counts. */
  onRecorded?(): void
  finalize(capture: Pick<CaptureRequest, 'stagedPath' | 'replayDurationMs' | 'targetSec'>): Promise<FinishedCapture>
  /** The clip is in its place in the clips folder. */
  onPromoted?(finalPath: string): void
  resolveGame(): Promise<ClipGame | undefined>
  /** Gives the experience its display name. */
  resolveUgc?(ugc: ClipExperience): Promise<ClipExperience | undefined>
  collectMoments(startMs: number, endMs: number): Promise<ManifestMoment[]> | ManifestMoment[]
  probeMicTrack(path: string): Promise<number | undefined>
  /** Adds what else was recorded during the clip, such as the camera. Answers the manifest that names it. */
  attachTracks?(clip: {
    clipPath: string
    clipStartMs: number
    clipEndMs: number
    micStreamIndex?: number
  }): Promise<ClipManifest | undefined>
  traceClipWindow(trace: {
    file: string
    windowStartMs: number
    windowEndMs: number
    anchoredToRecorder: boolean
    markerCount: number
  }): void
  /** Lets the list show the game at once: what happened in the clip may still take a while to collect. */
  nameGame(clipPath: string, entry: Patch<ClipEntry>): Promise<unknown>
  /** Stores what is known of the new clip. */
  describeClip(clipPath: string, entry: Patch<ClipEntry>, manifest: ClipManifest): Promise<unknown>
  /** Lists the new clip. */
  onClipWritten(): Promise<void>
}

export interface CapturedClip extends FinishedCapture {
  basename: string
  game?: string
  manifest?: ClipManifest
  markers?: ClipMarker[]
}

const MAX_OWN_MARKERS = 50

/** The markers that a clip's timeline shows for its moments. */
export function markersFromMoments(moments: readonly ManifestMoment[]): ClipMarker[] {
  let own = 0
  return moments.flatMap(({ atSec, category, label }) => {
    const marker = markerCategoryOf(category)
    if (marker === 'custom') own += 1
    if (!marker || (marker === 'custom' && own > MAX_OWN_MARKERS)) return []
    return [
      defined({
        atSec,
        category: marker,
        label: marker === 'custom' ? cleanMarkerLabel(label) : markerLabelOf(category),
      }),
    ]
  })
}

/** Runs one step; a failure is logged and leaves its value empty. */
async function attempt<T>(what: string, step: () => T | Promise<T>): Promise<T | undefined> {
  try {
    return await step()
  } catch (error) {
    console.warn(`[recorder] could not ${what}`, error)
    return undefined
  }
}

/** Who plays what. The game may have ended by the time the file is in its place, so this is read first. */
async function readPlay(witnesses: CaptureWitnesses) {
  return {
    owner: await attempt('tell whose the clip is', () => witnesses.currentPlayer?.()),
    session: await attempt('read the game session', witnesses.currentSession),
    match: await attempt('resolve the clip match', witnesses.currentMatch),
    experience: await attempt('read the clip experience', () => witnesses.currentUgc?.()),
  }
}

async function finalize(witnesses: CaptureWitnesses, { stagedPath, targetSec, replayDurationMs }: CaptureRequest) {
  const finished = await attempt('finalize the captured clip', () =>
    witnesses.finalize({ stagedPath, targetSec, ...(replayDurationMs !== undefined && { replayDurationMs }) }),
  )
  if (finished) await attempt('report the recorded clip', () => witnesses.onRecorded?.())
  if (finished?.ok) await attempt('report the promoted clip', () => witnesses.onPromoted?.(finished.finalPath))
  return finished
}

async function collectMoments(witnesses: CaptureWitnesses, window: ClipWindow | undefined, requestedAtMs: number) {
  if (!window) return []
  const { startMs, endMs, anchoredToRecorder } = window
  console.log('[recorder] marker window', { anchoredToRecorder, shiftFromRequestMs: endMs - requestedAtMs })
  return (await attempt('collect clip moments', () => witnesses.collectMoments(startMs, endMs))) ?? []
}

const traceClipWindow = (
  witnesses: CaptureWitnesses,
  { startMs, endMs, anchoredToRecorder }: ClipWindow,
  clip: { file: string; markerCount: number },
) =>
  attempt('trace the clip window', () =>
    witnesses.traceClipWindow({ ...clip, windowStartMs: startMs, windowEndMs: endMs, anchoredToRecorder }),
  )

/** Turns the recorder's file into a clip of the library, with all that is known about it. Never rejects. */
export async function processCapturedClip(witnesses: CaptureWitnesses, request: CaptureRequest): Promise<CapturedClip> {
  const { requestedAtMs, stagedPath, startTimeEpochMs, replayDurationMs, targetSec, origin, event } = request
  const { owner, session, match, experience } = await readPlay(witnesses)
  const finished = await finalize(witnesses, request)
  if (!finished) return { ok: false, finalPath: stagedPath, basename: basename(stagedPath), finalDurationSec: 0 }
  const { finalPath, finalDurationSec } = finished
  const file = basename(finalPath)

  const game = await attempt('resolve clip game', witnesses.resolveGame)
  const played = {
    owner,
    game: game?.name || undefined,
    program: game?.program,
    gamePicked: game?.picked ? (true as const) : undefined,
  }
  await attempt('name the clip game', () => witnesses.nameGame(finalPath, played))
  const namedExperience =
    experience && (await attempt('name the clip experience', async () => witnesses.resolveUgc?.(experience)))

  const window = clipTimeWindow({ startTimeEpochMs, replayDurationMs, finalDurationSec, hotkeyPressMs: requestedAtMs })
  const moments = await collectMoments(witnesses, window, requestedAtMs)
  const micStreamIndex = request.isolatedMicArmed
    ? await attempt('probe the clip for a mic track', () => witnesses.probeMicTrack(finalPath))
    : undefined
  const mic = defined({ micStreamIndex })

  const manifest = buildCaptureManifest({
    basename: file,
    capturedAtMs: requestedAtMs,
    durationSec: finalDurationSec,
    targetSec,
    origin,
    tracks: mic,
    moments,
    ...(game?.name && { game: game.name }),
    ...(session && { session }),
    ...(match && { match }),
  })
  const markers = markersFromMoments(manifest.moments)
  if (window) await traceClipWindow(witnesses, window, { file, markerCount: markers.length })

  const knownMarkers = markers.length > 0 ? markers : undefined
  const clipTime = window && { clipStartMs: window.startMs, clipEndMs: window.endMs, ...mic }
  const entry: Patch<ClipEntry> = {
    ...played,
    title: event ? clipTitle(game?.name, wholeHeadline(event, manifest.moments)) : undefined,
    capturedAt: manifest.capture.capturedAt,
    markers: knownMarkers,
    match: manifest.match && defined({ ...manifest.match, owGameId: session?.owGameId }),
    ugc: namedExperience ?? experience,
    tracksOwed: witnesses.attachTracks && clipTime,
  }
  await attempt('describe the clip', () => witnesses.describeClip(finalPath, entry, manifest))
  // This takes long: the player may edit or delete the clip meanwhile. Should the program end first, the next start
  // finds in `tracksOwed` what is still to do.
  const completeManifest =
    clipTime &&
    (await attempt('attach the clip tracks', async () =>
      witnesses.attachTracks?.({ clipPath: finalPath, ...clipTime }),
    ))
  await attempt('refresh the clip library', witnesses.onClipWritten)
  return defined({
    ...finished,
    basename: file,
    game: game?.name || undefined,
    manifest: completeManifest ?? manifest,
    markers: knownMarkers,
  })
}

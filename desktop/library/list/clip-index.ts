import { join, posix } from 'node:path'
import { z } from 'zod'
import { patched, type Patch } from '../../../shared/defined.ts'
import { normalizeFacecamLayout, type FacecamLayout } from '../../../shared/facecam-layout.ts'
import type { ClipExperience, ClipMarker, ClipMatch, TrimSection } from '../../../shared/records/library.ts'
import { fingerprint, isSamePrint, type FilePrint } from '../../files/file-print.ts'
import { createJsonFile } from '../../files/json-file.ts'
import { clipName, type MediaFolders } from '../../files/media-folders.ts'

/** What the list knows of a clip beyond its file. */
export interface ClipEntry {
  /** The account that was signed in when the clip was made; clips without one count for every account. */
  owner?: string
  game?: string
  /** The player chose the game; its name is shown as it stands. */
  gamePicked?: true
  /** The executable by which the game was recognised. */
  program?: string
  title?: string
  /** ISO time. */
  capturedAt?: string
  markers?: ClipMarker[]
  match?: ClipMatch
  ugc?: ClipExperience
  muted?: true
  /** The player wants to see it no more. */
  hidden?: true
  /** The cloud clip that was downloaded as this clip. */
  cloudClipId?: string
  original?: KeptOriginal
  tracksOwed?: OwedTracks
  /** The other program's file of which this clip is a copy. */
  adoptedFrom?: string
  /** The clip's file as it was last seen. */
  file?: FilePrint
  /** ISO time at which the file was first missed. */
  missingSince?: string
  /** The clip's former name, while files that belong to the clip still have to be moved. */
  movedFrom?: string
}

/** The time that a capture shows, while tracks such as the camera's are still to be added to it. */
export interface OwedTracks {
  /** Epoch milliseconds. */
  clipStartMs: number
  clipEndMs: number
  micStreamIndex?: number
  /** The file that was captured. */
  file?: FilePrint
}

/** Whether an entry belongs to this file. Another file may have got the clip's name since the last scan. */
export const isInPlace = ({ file }: ClipEntry = {}, now: FilePrint | undefined): boolean =>
  now !== undefined && (file === undefined || isSamePrint(file, now))

/** The entries by their clips' names. */
export type ClipEntries = Readonly<Record<string, ClipEntry>>

/** How the clip differs from its kept original. */
export interface KeptOriginal {
  /** ISO time. */
  savedAt: string
  markers?: ClipMarker[]
  /** The clip is muted: its sound is in the original alone. */
  audioStripped?: boolean
  /** The stretch of the original that the clip shows. */
  window?: TrimSection
  /** How much louder the microphone is in the clip's mix. */
  micGainDelta?: number
  /** Captions or other pictures were drawn over the clip. */
  pixelsEdited?: true
  /** The clip shows the camera, the original does not. */
  cameraFree?: true
  cameraLayout?: FacecamLayout
  /** Its record was lost, so that it isn't known which part of it the clip shows, or how that was edited. */
  cutUnknown?: true
}

/** One entry a clip, given by the clip's path. */
export interface ClipIndex {
  read(clipPath: string): ClipEntry | undefined
  /** Reads many clips' entries from one look at the file. */
  reader(): (clipPath: string) => ClipEntry | undefined
  /** False when the clip's file is gone or another one has its name, which the next scan will find out. */
  isCurrent(clipPath: string): boolean
  /** Makes the entry when there is none. False when it could not be kept. */
  patch(clipPath: string, patch: Patch<ClipEntry>): Promise<boolean>
  remove(...clipPaths: readonly string[]): Promise<boolean>
  entries(): ClipEntries
  /** Changes many entries in one write. */
  update(change: (now: ClipEntries) => ClipEntries): Promise<boolean>
  /** Also those of clips that were deleted outside of Kestova. */
  fileNames(): string[]
}

const text = z.string().min(1).optional().catch(undefined)
const onlyTrue = z.literal(true).optional().catch(undefined)
const seconds = z.number().min(0)
const markers = z
  .array(
    z
      .object({
        atSec: seconds,
        category: z.enum(['kill', 'multikill', 'goal', 'boss', 'extraction', 'custom']),
        label: text,
      })
      .optional()
      .catch(undefined),
  )
  .transform((list) => list.filter((marker) => marker !== undefined))
  .optional()
  .catch(undefined)
const original = z
  .looseObject({
    savedAt: z.string(),
    markers,
    audioStripped: z.boolean().optional().catch(undefined),
    window: z.object({ startSec: seconds, endSec: seconds }).optional().catch(undefined),
    micGainDelta: z.number().optional().catch(undefined),
    pixelsEdited: onlyTrue,
    cameraFree: onlyTrue,
    cutUnknown: onlyTrue,
    cameraLayout: z.record(z.string(), z.unknown()).transform(normalizeFacecamLayout).optional().catch(undefined),
  })
  .optional()
  .catch(undefined)
const print = z.object({ size: z.number(), mtimeMs: z.number() }).optional().catch(undefined)
const entry = z.looseObject({
  owner: text,
  game: text,
  gamePicked: onlyTrue,
  program: text,
  title: text,
  capturedAt: text,
  markers,
  match: z.object({ startedAt: z.string(), id: text, owGameId: text }).optional().catch(undefined),
  ugc: z
    .object({
      platform: z.literal('ROBLOX'),
      platformExperienceId: z.string(),
      ugcExperienceId: text,
      name: text,
      iconUrl: text,
    })
    .optional()
    .catch(undefined),
  muted: onlyTrue,
  hidden: onlyTrue,
  cloudClipId: text,
  original,
  adoptedFrom: text,
  tracksOwed: z
    .object({ clipStartMs: z.number(), clipEndMs: z.number(), micStreamIndex: z.number().optional(), file: print })
    .optional()
    .catch(undefined),
  file: print,
  missingSince: text,
  movedFrom: text,
})
export const parseMarkers = (stored: unknown): ClipMarker[] | undefined =>
  markers.parse(stored) as ClipMarker[] | undefined
export const parseKeptOriginal = (stored: unknown): KeptOriginal | undefined =>
  original.parse(stored) as KeptOriginal | undefined

const indexFile = z.object({ clips: z.record(z.string(), z.unknown()) })

interface StoredIndex {
  version: 1
  clips: ClipEntries
}

function parseIndex(stored: unknown): StoredIndex {
  const clips = Object.entries(indexFile.parse(stored).clips).flatMap(([name, value]) => {
    const { data } = entry.safeParse(value)
    return data ? [[name, data]] : []
  })
  return { version: 1, clips: Object.fromEntries(clips) }
}

export function createClipIndex({
  userData,
  folders,
}: {
  userData: string
  folders: Pick<MediaFolders, 'clips'>
}): ClipIndex {
  const file = createJsonFile<StoredIndex>({
    path: join(userData, 'kestova-clip-index.json'),
    parse: parseIndex,
    empty: () => ({ version: 1, clips: {} }),
    warn: (message, error, during) => console.warn(`[media] failed to ${during} clip index:`, message, error),
  })
  const keyOf = (clipPath: string) => clipName(folders, clipPath)
  const entryIn = ({ clips }: StoredIndex, key: string) => (Object.hasOwn(clips, key) ? clips[key] : undefined)
  const read = (clipPath: string) => entryIn(file.current, keyOf(clipPath))

  return {
    read,
    reader() {
      const { current } = file
      return (clipPath) => entryIn(current, keyOf(clipPath))
    },
    isCurrent: (clipPath) => isInPlace(read(clipPath), fingerprint(clipPath)),
    patch(clipPath, patch) {
      const key = keyOf(clipPath)
      return file.update((now) => ({
        version: 1,
        clips: { ...now.clips, [key]: patched(entryIn(now, key) ?? {}, patch) },
      }))
    },
    async remove(...clipPaths) {
      if (!clipPaths.some(read)) return true
      const names = new Set(clipPaths.map(keyOf))
      return file.update(({ clips }) => ({
        version: 1,
        clips: Object.fromEntries(Object.entries(clips).filter(([name]) => !names.has(name))),
      }))
    },
    entries: () => file.current.clips,
    update: (change) => file.update(({ clips }) => ({ version: 1, clips: change(clips) })),
    fileNames: () => Object.keys(file.current.clips).map((name) => posix.basename(name)),
  }
}

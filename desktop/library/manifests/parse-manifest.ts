/*
 * Rebuilds a clip manifest from whatever its JSON file holds, one field at a time. Small readers
 * at the top return undefined for a value that doesn't fit; the parsers below combine them, put
 * defaults where the manifest needs a value, and drop entries that lack an essential one. One bad
 * entry therefore costs that entry and not the manifest. Fields with unknown names are copied over
 * unchecked, and two exported helpers split a manifest into those and its own fields.
 */
import { basename } from 'node:path'
import { z } from 'zod'
import { parseCaptionStyle } from '../../../shared/captions/caption-style.ts'
import { defined } from '../../../shared/defined.ts'
import { isRecord } from '../../../shared/is-record.ts'
import { isMomentCategory, type MomentContext } from '../../../shared/moments.ts'
import type {
  CaptionWord,
  ClipManifest,
  FacecamTrack,
  ManifestCaption,
  ManifestCapture,
  ManifestMoment,
  ManifestTracks,
  MomentSource,
} from '../../../shared/records/clip-manifest.ts'

/**
 * The values are unknown, so the compiler demands a check before any of them is used.
 */
type Stored = Readonly<Record<string, unknown>>

/**
 * The names that parseClipManifest reads itself. A new field must be added here too: otherwise it
 * counts as foreign, and withoutForeignFields would drop it.
 */
const KNOWN_FIELDS = new Set([
  'manifestVersion',
  'clipBasename',
  'session',
  'match',
  'game',
  'capture',
  'tracks',
  'moments',
  'captions',
  'captionStyle',
  'captionsBurnedIn',
  'facecamBurnedIn',
])
/**
 * Any other source is replaced by "gep-event" in parseManifestMoment.
 */
const SOURCES: readonly MomentSource[] = ['gep-event', 'gep-info', 'audio-energy', 'manual', 'twitch-marker']

const record = (value: unknown): Stored | undefined => (isRecord(value) ? value : undefined)
/**
 * Number.isFinite converts nothing, so "2" is refused like NaN. It also refuses Infinity, which
 * JSON.parse makes of a number such as 1e999.
 */
const number = (value: unknown) => (Number.isFinite(value) ? (value as number) : undefined)
/** No clip lasts longer than a day. A friend's manifest may claim it, and drawing a timeline for it would never end. */
const MAX_SEC = 86_400
/**
 * A value that is no number counts as Infinity here and so fails the comparison. The limit holds
 * in both directions: 86,400 and -5 pass, 86,401 doesn't.
 */
const seconds = (value: unknown) => (Math.abs(number(value) ?? Infinity) <= MAX_SEC ? (value as number) : undefined)
/**
 * An empty string counts as missing, so callers need to test for undefined alone.
 */
const text = (value: unknown) => (typeof value === 'string' && value !== '' ? value : undefined)
/**
 * Flags are either true or absent: false, 1 and "yes" all give undefined.
 */
const onlyTrue = (value: unknown) => (value === true ? (true as const) : undefined)
/**
 * Reads each entry and drops those that "read" refuses; the others keep their order. Anything but
 * an array gives an empty list.
 */
const list = <T>(value: unknown, read: (entry: unknown) => T | undefined): T[] =>
  Array.isArray(value) ? value.map(read).filter((entry) => entry !== undefined) : []

/**
 * Gives a capture even when none is stored: "" for the time, a length of 0 and "manual" as the
 * origin. The optional fields have no such defaults.
 */
function parseCapture(value: unknown): ManifestCapture {
  const stored = record(value) ?? {}
  return defined({
    capturedAt: text(stored['capturedAt']) ?? '',
    durationSec: seconds(stored['durationSec']) ?? 0,
    origin: stored['origin'] === 'auto' ? ('auto' as const) : ('manual' as const),
    clipLengthSec: seconds(stored['clipLengthSec']),
    seeded: onlyTrue(stored['seeded']),
  })
}

/**
 * A track needs a file; without one, its offsets mean nothing and the whole track is dropped.
 */
function parseFacecam(value: unknown): FacecamTrack | undefined {
  const stored = record(value)
  const file = text(stored?.['file'])
  if (!stored || !file) return undefined
  // The position inside the recording counts only above 0: 2 is kept, 0 and -1 are left out.
  // offsetSec may be negative and falls back to 0.
  const inSec = seconds(stored['inSec'])
  return defined({
    file,
    offsetSec: seconds(stored['offsetSec']) ?? 0,
    inSec: inSec !== undefined && inSec > 0 ? inSec : undefined,
    fromFrame: onlyTrue(stored['fromFrame']),
  })
}

/**
 * Checks the types alone. Where the sidecar or the camera's file lies is not looked at here.
 */
function parseManifestTracks(value: unknown): ManifestTracks {
  const stored = record(value)
  if (!stored) return {}
  // A gain of 1 changes nothing and is stored as no gain. 0, which silences the microphone, is
  // kept, as is 1.5; -0.5 is dropped.
  const gain = number(stored['micMixGain'])
  return defined({
    micStreamIndex: number(stored['micStreamIndex']),
    micMixGain: gain !== undefined && gain >= 0 && gain !== 1 ? gain : undefined,
    micSidecarWav: text(stored['micSidecarWav']),
    voiceInMix: onlyTrue(stored['voiceInMix']),
    facecam: parseFacecam(stored['facecam']),
  })
}

// "self" and "match_id" name people and matches; they stay out of what clips carry along.
const isContextEntry = ([key, value]: [string, unknown]) =>
  key !== '' &&
  !key.includes('\0') &&
  key !== 'self' &&
  key !== 'match_id' &&
  (typeof value === 'string' || typeof value === 'boolean' || Number.isFinite(value))

/**
 * Drops entries one by one: { self: "me", map: "dust", list: [] } leaves { map: "dust" }. When
 * nothing is left, the moment gets no context instead of an empty one.
 */
function parseContext(value: unknown): MomentContext | undefined {
  const kept = Object.entries(record(value) ?? {}).filter(isContextEntry)
  return kept.length > 0 ? (Object.fromEntries(kept) as MomentContext) : undefined
}

/**
 * Being optional, it matches a moment without handles, which spares that moment the slow path.
 */
const momentHandles = z.object({ preSec: z.number(), postSec: z.number() }).optional() // a failed match is slow, as zod builds an error for it

/**
 * Time and category are essential. The test is for undefined, so a moment at second 0 counts.
 * Handles that don't match are lost, but the moment stays.
 */
function parseManifestMoment(value: unknown): ManifestMoment | undefined {
  const stored = record(value)
  const atSec = seconds(stored?.['atSec'])
  const category = stored?.['category']
  if (!stored || atSec === undefined || !isMomentCategory(category)) return undefined
  return defined({
    atSec,
    category,
    source: SOURCES.find((source) => source === stored['source']) ?? 'gep-event',
    handles: momentHandles.safeParse(stored['handles']).data,
    rank: number(stored['rank']),
    score: number(stored['score']),
    context: parseContext(stored['context']),
    label: text(stored['label']),
  })
}

/**
 * Reads the part that captions and their words have in common. Unlike text(), it accepts an empty
 * string, so a caption whose text is still empty survives.
 */
function parseWord(value: unknown): CaptionWord | undefined {
  const stored = record(value)
  const startSec = seconds(stored?.['startSec'])
  const endSec = seconds(stored?.['endSec'])
  const words = stored?.['text']
  if (startSec === undefined || endSec === undefined || typeof words !== 'string') return undefined
  return { startSec, endSec, text: words }
}

function parseCaption(value: unknown): ManifestCaption | undefined {
  const cue = parseWord(value)
  if (!cue) return undefined
  // The cast holds because parseWord returns a cue only for a record.
  const { edited, words } = value as Stored
  // Words are dropped singly. If none is left, the field is omitted, and the caption counts as one
  // without timed words.
  const kept = list(words, parseWord)
  return defined({
    ...cue,
    edited: typeof edited === 'boolean' ? edited : undefined,
    words: kept.length > 0 ? kept : undefined,
  })
}

/**
 * The id is essential here, and a missing start becomes "". parseMatch has it the other way round:
 * it needs the start and can do without the id.
 */
function parseSession(value: unknown) {
  const stored = record(value)
  const id = text(stored?.['id'])
  return id ? { id, startedAt: text(stored?.['startedAt']) ?? '' } : undefined
}

function parseMatch(value: unknown) {
  const stored = record(value)
  const startedAt = text(stored?.['startedAt'])
  return startedAt ? defined({ startedAt, id: text(stored?.['id']) }) : undefined
}

/**
 * Any record gives a game, even one with neither a name nor an id.
 */
function parseGame(value: unknown) {
  const stored = record(value)
  return stored && defined({ name: text(stored['name']), owGameId: text(stored['owGameId']) })
}

/** The fields that another version, or another program, put into a manifest. */
export const foreignFields = (stored: object): Stored =>
  Object.fromEntries(Object.entries(stored).filter(([key]) => !KNOWN_FIELDS.has(key)))

/** A manifest's own fields alone. */
export const withoutForeignFields = (manifest: ClipManifest): ClipManifest =>
  Object.fromEntries(Object.entries(manifest).filter(([key]) => KNOWN_FIELDS.has(key))) as unknown as ClipManifest

/**
 * Turns whatever a manifest's file holds into a valid manifest; undefined when it holds no record. Fields that this
 * version doesn't know are kept, so that they aren't lost when the file is written.
 */
export function parseClipManifest(raw: unknown, clipPath: string): ClipManifest | undefined {
  // An empty record passes and yields a manifest made of defaults; null, a string or an array
  // yields undefined.
  const stored = record(raw)
  if (!stored) return undefined
  // The version and the name are set and not read: a stored version 1 comes out as 2, and the name
  // follows the clip's present path, so a renamed clip gets the right one.
  return defined({
    ...foreignFields(stored),
    manifestVersion: 2 as const,
    clipBasename: basename(clipPath),
    session: parseSession(stored['session']),
    match: parseMatch(stored['match']),
    game: parseGame(stored['game']),
    capture: parseCapture(stored['capture']),
    tracks: parseManifestTracks(stored['tracks']),
    moments: list(stored['moments'], parseManifestMoment),
    captions: list(stored['captions'], parseCaption),
    captionStyle: parseCaptionStyle(stored['captionStyle']),
    captionsBurnedIn: onlyTrue(stored['captionsBurnedIn']),
    facecamBurnedIn: onlyTrue(stored['facecamBurnedIn']),
  })
}

/*
 * Sorts entries of the library by where they come from and what they hold. The rules build on each
 * other: an own capture must be a clip, and an own render must be an own capture with a matching
 * file name.
 */
import { RENDERED_NAME } from '../../../shared/rendered-names.ts'

/** What these rules read of an entry of the library, whatever its kind. */
export interface CaptureEntry {
  readonly kind: string
  readonly sourceId?: string
  readonly filePath?: string
  readonly capturedAt?: string
  readonly renderedAt?: string | undefined
  readonly vod?: unknown
  readonly vodCut?: boolean
}

export type OriginFilter = 'both' | 'shared' | 'kestova' | 'imported'

type Clip<Entry> = Entry & { kind: 'clip' }
const isClip = <Entry extends CaptureEntry>(entry: Entry): entry is Clip<Entry> => entry.kind === 'clip'

/** Recorded by this application, not found in another program's folder. */
export const isOwnCapture = <Entry extends CaptureEntry>(entry: Entry): entry is Clip<Entry> =>
  isClip(entry) && entry.sourceId === 'kestova'
export const hasVod = (entry: CaptureEntry) => isClip(entry) && Boolean(entry.vod)
export const isVodLike = (entry: CaptureEntry) => hasVod(entry) || (isClip(entry) && entry.vodCut === true)
export const isOwnRender = (entry: CaptureEntry) => isOwnCapture(entry) && RENDERED_NAME.test(entry.filePath ?? '')

export function matchesOrigin(entry: CaptureEntry, isShared: boolean, filter: OriginFilter): boolean {
  if (filter === 'both') return true
  // For 'shared' the answer is isShared itself; under 'kestova' or 'imported', a shared entry
  // never matches.
  if (filter === 'shared' || isShared) return isShared && filter === 'shared'
  // Only unshared entries get here. Whatever is no own capture counts as imported, even if it is
  // no clip.
  return isOwnCapture(entry) === (filter === 'kestova')
}

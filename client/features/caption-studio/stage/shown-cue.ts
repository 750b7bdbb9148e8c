import type { TimedWord } from '../../../../shared/captions/timed-words.ts'
import type { ManifestCaption } from '../../../../shared/records/clip-manifest.ts'
import type { Span } from '../../editor/index.ts'

const isAt = ({ startSec, endSec }: Span, atSec: number) => startSec <= atSec && atSec < endSec

export const cueIndexAt = (cues: readonly ManifestCaption[], atSec: number): number | undefined => {
  const index = cues.findIndex((cue) => isAt(cue, atSec))
  return index === -1 ? undefined : index
}

interface Moment {
  atSec: number
  isPlaying: boolean
  selectedIndex: number | undefined
}

/** The caption to show. While the video is paused, there is always one, so that it can be positioned. */
export function shownCue(cues: readonly ManifestCaption[], { atSec, isPlaying, selectedIndex }: Moment) {
  const current = cues.find((cue) => isAt(cue, atSec))
  if (current || isPlaying) return current
  return cues[selectedIndex ?? 0] ?? cues[0]
}

/**
 * The index of the word that is being spoken. If the caption is only shown because the video is paused, this is the
 * first one.
 */
export const spokenWordAt = (words: readonly TimedWord[], cue: Span, atSec: number): number =>
  isAt(cue, atSec) ? words.findIndex((word) => isAt(word, atSec)) : 0

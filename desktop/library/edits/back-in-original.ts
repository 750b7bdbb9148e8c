import { patched } from '../../../shared/defined.ts'
import type { ClipManifest, ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import type { ClipMarker, TrimSection } from '../../../shared/records/library.ts'
import { inOrder, isSameCaption, isSameTime, shiftCaptions } from '../../media/captions/caption-cues.ts'
import { cutCaptions, cutMarkers, hiddenByCut } from '../manifests/cut-manifest.ts'
import type { ClipFacts } from '../rewrites/clip-rewrites.ts'

/*
 * A clip shows a stretch of its original, and players go on working on it there. What they made since belongs to the
 * original too, at the place where that has the same moment.
 */

interface Mark {
  atSec: number
  category: string
  label?: string
}
const isSameMark = (one: Mark, other: Mark) =>
  one.category === other.category && one.label === other.label && isSameTime(one.atSec, other.atSec)

/**
 * Merges the lists of a clip and its original: the clip's counts within the part that it shows, the original's outside.
 * Entries that both have stay as the original has them.
 */
function merge<Entry>(
  kept: readonly Entry[],
  own: readonly Entry[],
  { hidden, isSame }: { hidden: (kept: Entry) => Entry[]; isSame: (own: Entry, kept: Entry) => boolean },
) {
  const left = [...own]
  const stay = kept.flatMap((entry) => {
    const index = left.findIndex((each) => isSame(each, entry))
    if (index === -1) return hidden(entry)
    left.splice(index, 1)
    return [entry]
  })
  return { stay, left }
}

const lengthOf = ({ startSec, endSec }: TrimSection) => endSec - startSec
const WHOLE = { startSec: 0, endSec: Infinity }

function captionsOf({ original, parked }: ClipFacts, own: readonly ManifestCaption[]): ManifestCaption[] {
  const { window = WHOLE, pixelsEdited } = original ?? {}
  const kept = parked?.captions ?? []
  if (pixelsEdited) {
    // Captions that were drawn into the picture are missing from the clip's list, and come from the original's, except
    // where a new one has been written at the same time.
    const added = shiftCaptions(own, window.startSec)
    const isReplaced = (caption: ManifestCaption) =>
      added.some(({ startSec }) => isSameTime(startSec, caption.startSec))
    return inOrder([...kept.filter((caption) => !isReplaced(caption)), ...added])
  }
  const cut = (caption: ManifestCaption) => cutCaptions([caption], window.startSec, lengthOf(window))
  // Clips that an earlier version cut in the midst of a line show all of it.
  const cutWhole = ({ words: _, ...line }: ManifestCaption) => cut(line)
  const { stay, left } = merge(kept, own, {
    hidden: (caption) => hiddenByCut(caption, window.startSec, lengthOf(window)),
    isSame: (one, caption) => [...cut(caption), ...cutWhole(caption)].some((shown) => isSameCaption(one, shown)),
  })
  return inOrder([...stay, ...shiftCaptions(left, window.startSec)])
}

function marksOf<Marker extends Mark>(kept: readonly Marker[], own: readonly Marker[], window: TrimSection = WHOLE) {
  const cut = (marker: Marker) => cutMarkers([marker], window.startSec, lengthOf(window))
  const { stay, left } = merge(kept, own, {
    hidden: (marker) => (cut(marker).length > 0 ? [] : [marker]),
    isSame: (one, marker) => cut(marker).some((shown) => isSameMark(one, shown)),
  })
  return [...stay, ...left.map((marker) => ({ ...marker, atSec: marker.atSec + window.startSec }))]
}

export const markersOfOriginal = ({ original, markers }: ClipFacts): ClipMarker[] =>
  marksOf(original?.markers ?? [], markers, original?.window).toSorted((a, b) => a.atSec - b.atSec)

/**
 * The manifest that goes with the original, which lasts `originalSec`. `captions` are those of the clip that belong to
 * it; all of them when not given.
 */
export function manifestOfOriginal(
  facts: ClipFacts,
  originalSec: number | undefined,
  captions?: readonly ManifestCaption[],
): ClipManifest | undefined {
  const { manifest, original, parked } = facts
  if (!manifest || (parked && original?.cutUnknown)) return parked
  const { game, capture, captionStyle, moments } = manifest
  // A clip that wasn't recorded here may have got its first manifest only after it was cut.
  const first = parked ?? { ...manifest, capture: { ...capture, durationSec: originalSec ?? capture.durationSec } }
  return patched(first, {
    game,
    moments: marksOf(parked?.moments ?? [], moments, original?.window),
    captions: captionsOf(facts, captions ?? manifest.captions),
    captionStyle: captionStyle ?? first.captionStyle,
  })
}

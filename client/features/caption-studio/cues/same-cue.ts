import type { ManifestCaption } from '../../../../shared/records/clip-manifest.ts'

// The host answers with new objects each time, but an edit that waits for its turn must still find its caption. So each
// caption remembers the one that it came from.
const origins = new WeakMap<ManifestCaption, ManifestCaption>()
const originOf = (cue: ManifestCaption) => origins.get(cue) ?? cue

export const findCue = (cues: readonly ManifestCaption[], wanted: ManifestCaption | undefined) =>
  wanted && cues.find((cue) => originOf(cue) === originOf(wanted))

/** The same caption with other times or another text. */
export function changedCue(cue: ManifestCaption, changes: Partial<ManifestCaption>): ManifestCaption {
  const changed = { ...cue, ...changes }
  origins.set(changed, originOf(cue))
  return changed
}

/** Finds out which stored caption is which of those that were sent, because the host sorts them by time. */
export function recogniseCues(sent: readonly ManifestCaption[], stored: readonly ManifestCaption[]) {
  const inOrder = sent.toSorted((a, b) => a.startSec - b.startSec)
  for (const [index, cue] of inOrder.entries()) {
    const same =
      sent.length === stored.length
        ? stored[index]
        : (stored.find(({ startSec }) => startSec === cue.startSec) ?? stored.find(({ text }) => text === cue.text))
    if (same) origins.set(same, originOf(cue))
  }
}

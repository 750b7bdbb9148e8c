import type { CameraCut, CameraPart } from '../media/camera/camera-track.ts'

/** A piece of the camera's recording, a few seconds long. */
export interface CameraSegment {
  file: string
  startedAtEpochMs: number
  durationMs: number
}

/** Which stretches of which segments show a clip's time. */
export interface CutPlan extends CameraCut {
  /** How long after the clip's start the camera begins. */
  offsetSec: number
  /** How much of the cut has no picture of its own. */
  heldMs: number
  /** The camera had dropped out for a while; only what came after that is used. */
  truncated: boolean
}

interface Slot extends CameraSegment {
  /** The cut shows this segment between these two times. */
  fromMs: number
  toMs: number
  /** As far as the segment has pictures for it. */
  contentMs: number
}

export const endOf = ({ startedAtEpochMs, durationMs }: Omit<CameraSegment, 'file'>) => startedAtEpochMs + durationMs

/** A shorter piece may hold no picture at all. */
const SHORT_MS = 100
/** Between two pieces of one recording; the camera was away for longer ones. */
const MAX_GAP_MS = 1000

/** Finds what the camera recorded during a clip; nothing when it recorded nothing then. */
export function planFacecamCut({
  segments,
  clipStartMs,
  clipEndMs,
}: {
  segments: readonly CameraSegment[]
  clipStartMs: number
  clipEndMs: number
}): CutPlan | undefined {
  if (!Number.isFinite(clipEndMs - clipStartMs) || clipEndMs <= clipStartMs) return undefined
  const { run, truncated } = latestRun(segments, clipStartMs, clipEndMs)
  const last = run.at(-1)
  if (!last) return undefined
  const runEndMs = Math.min(endOf(last), clipEndMs)
  const slots = run
    .map((segment, index): Slot => {
      const fromMs = Math.max(segment.startedAtEpochMs, clipStartMs)
      const toMs = run[index + 1]?.startedAtEpochMs ?? runEndMs
      return { ...segment, fromMs, toMs, contentMs: Math.min(toMs, endOf(segment)) - fromMs }
    })
    .filter(({ fromMs, toMs }) => toMs > fromMs)

  const { parts, heldMs, fromMs } = fillSlots(slots)
  if (fromMs === undefined) return undefined
  return {
    parts,
    durationSec: (runEndMs - fromMs) / 1000,
    offsetSec: (fromMs - clipStartMs) / 1000,
    heldMs,
    truncated,
  }
}

/** The unbroken recording that reaches the clip's end, or comes closest to it. */
function latestRun(segments: readonly CameraSegment[], startMs: number, endMs: number) {
  const candidates = segments
    .filter((each) => each.durationMs > 0 && each.startedAtEpochMs < endMs && endOf(each) > startMs)
    .toSorted((a, b) => b.startedAtEpochMs - a.startedAtEpochMs)
  const run: CameraSegment[] = []
  for (const segment of candidates) {
    const [next] = run
    if (next && next.startedAtEpochMs - endOf(segment) > MAX_GAP_MS) return { run, truncated: true }
    run.unshift(segment)
    if (segment.startedAtEpochMs <= startMs) break
  }
  return { run, truncated: false }
}

function fillSlots(slots: readonly Slot[]) {
  const parts: CameraPart[] = []
  let heldMs = 0
  let fromMs: number | undefined
  for (const [index, slot] of slots.entries()) {
    const lengthMs = slot.toMs - slot.fromMs
    const before = parts.at(-1)
    if (slot.contentMs < SHORT_MS) {
      if (before) {
        // The last picture before it stands a little longer.
        before.durationSec += lengthMs / 1000
        heldMs += lengthMs
        continue
      }
      if (slots.slice(index + 1).every(({ contentMs }) => contentMs < SHORT_MS)) continue
    }
    fromMs ??= slot.fromMs
    heldMs += lengthMs - slot.contentMs
    const inSec = (slot.fromMs - slot.startedAtEpochMs) / 1000
    parts.push({ file: slot.file, inSec, durationSec: lengthMs / 1000 })
  }
  return { parts, heldMs, fromMs }
}

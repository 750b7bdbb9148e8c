import { clamp } from '../clamp.ts'
import { type MomentCategory, momentKinds } from '../moments.ts'
import type { TrimSection } from '../records/library.ts'
import type {
  CameraRange,
  ClipBox,
  PackElement,
  PackFacecam,
  PackFormat,
  PackSound,
  PackTrigger,
  SoundRef,
  StylePack,
  TriggerCondition,
} from './pack.ts'

/** When a template's rules hold on a clip of a given length, and what its format makes of the frame. */

export const DEFAULT_HOLD_SEC = 2.5

type Timed = CameraRange | PackTrigger

/** Nothing for a rule that waits for a moment: that says when. */
export function triggerStartSec({ on }: Timed, clipSec: number): number | undefined {
  if ('moment' in on) return undefined
  if ('fromStartSec' in on) return on.fromStartSec
  if ('fromStartPct' in on) return on.fromStartPct * clipSec
  if ('lastSec' in on) return Math.max(0, clipSec - on.lastSec)
  if ('lastPct' in on) return clipSec * (1 - on.lastPct)
  return 0
}

/** Nothing holds past the clip's end. */
export function triggerHoldSec(trigger: Timed, clipSec: number, startSec: number): number {
  const left = Math.max(0, clipSec - startSec)
  return Math.min(wantedHoldSec(trigger, clipSec) ?? left, left)
}

function wantedHoldSec({ on, durationPct, durationSec }: Timed, clipSec: number): number | undefined {
  if (durationPct !== undefined) return durationPct * clipSec
  if (durationSec !== undefined) return durationSec
  if ('firstSec' in on) return on.firstSec
  return 'lastSec' in on || 'lastPct' in on || 'wholeClip' in on ? undefined : DEFAULT_HOLD_SEC
}

/** When the template shows the camera. */
export function cameraIntervals({ shows }: PackFacecam, clipSec: number): TrimSection[] {
  if (clipSec <= 0) return []
  if (!shows) return [{ startSec: 0, endSec: clipSec }]
  const ranges = shows
    .map((range) => {
      const startSec = triggerStartSec(range, clipSec) ?? 0
      return { startSec, endSec: startSec + triggerHoldSec(range, clipSec, startSec) }
    })
    .filter(({ startSec, endSec }) => endSec > startSec)
    .toSorted((a, b) => a.startSec - b.startSec)
  const merged: TrimSection[] = []
  for (const range of ranges) {
    const last = merged.at(-1)
    if (last && range.startSec <= last.endSec) last.endSec = Math.max(last.endSec, range.endSec)
    else merged.push(range)
  }
  return merged
}

/** Markers are the same whatever their case and punctuation. */
export function normalizeMomentLabel(label: string): string {
  const text = label.trim().toLowerCase()
  return text.replaceAll(/[^\p{L}\p{N}]/gu, '') || text
}

const momentsByLabel = new Map<string, MomentCategory>([
  ...(Object.keys(momentKinds) as MomentCategory[])
    .filter((kind) => kind !== 'custom')
    .map((kind) => [normalizeMomentLabel(kind), kind] as const),
  [normalizeMomentLabel('Boss down'), 'boss'],
  [normalizeMomentLabel('Loud moment'), 'audio_peak'],
])

const momentForLabel = (label = '') => momentsByLabel.get(normalizeMomentLabel(label))

interface NamedMoment {
  category: MomentCategory
  label?: string
}

/** A moment that the player marked can stand for one of the game's by its name. */
export function triggerMatchesMoment(on: TriggerCondition, { category, label = '' }: NamedMoment): boolean {
  if (!('moment' in on)) return false
  if (category !== 'custom') return on.moment === category
  if (on.moment !== 'custom') return momentForLabel(label) === on.moment
  return (
    on.marker === undefined || (label.trim() !== '' && normalizeMomentLabel(label) === normalizeMomentLabel(on.marker))
  )
}

export const triggersForMoment = ({ triggers }: StylePack, moment: NamedMoment) =>
  triggers.filter(({ on }) => triggerMatchesMoment(on, moment))
export const clockTriggers = ({ triggers }: StylePack) => triggers.filter(({ on }) => !('moment' in on))

const named = <Item extends { id: string }>(items: readonly Item[], { elementIds }: PackTrigger): Item[] =>
  elementIds.flatMap((id) => items.find((item) => item.id === id) ?? [])
export const triggerElements = ({ elements }: StylePack, trigger: PackTrigger): PackElement[] =>
  named(elements, trigger)
export const triggerSounds = ({ sounds }: StylePack, trigger: PackTrigger): PackSound[] => named(sounds, trigger)

/** One name for a sound, wherever it comes from. */
export const soundKey = (ref: SoundRef) =>
  'kestovaSound' in ref ? `kestova:${ref.kestovaSound}` : `asset:${ref.soundAssetId}`

export interface FrameSize {
  width: number
  height: number
}

const FORMAT_FRAME_SIZES: Readonly<Record<Exclude<PackFormat, 'source'>, FrameSize>> = {
  landscape: { width: 1920, height: 1080 },
  portrait: { width: 1080, height: 1920 },
  'portrait-fit': { width: 1080, height: 1920 },
  square: { width: 1080, height: 1080 },
  tall: { width: 1080, height: 1350 },
}

export const frameSizeFor = (format: PackFormat, { width, height }: FrameSize): FrameSize =>
  format === 'source' ? { width, height } : FORMAT_FRAME_SIZES[format]

/** "blur" shows the whole clip over a blurred copy of itself, "fill" cuts off what does not fit. */
export const formatFit = (format: PackFormat) => (format === 'portrait-fit' ? 'blur' : 'fill')

/** Where the clip lies when the template does not say. */
export function defaultClipBox(format: PackFormat, frameAspect: number, clipAspect: number): ClipBox {
  const isWhole = formatFit(format) === 'fill' || !(frameAspect > 0 && clipAspect > 0)
  const width = isWhole ? 1 : clamp(clipAspect / frameAspect)
  const height = isWhole ? 1 : clamp(frameAspect / clipAspect)
  return { xPercent: (1 - width) / 2, yPercent: (1 - height) / 2, widthPercent: width, heightPercent: height }
}

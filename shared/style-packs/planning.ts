import { clampText, type MomentCategory, rankMoments } from '../moments.ts'
import { fillTextTemplate, type ClipNames, type PackMoment, textTokenValues, type TokenValues } from './moment-texts.ts'
import {
  type PackElement,
  type PackSound,
  type PackTrigger,
  type SoundRef,
  type StylePack,
  TEXT_CONTENT_MAX,
  textOf,
} from './pack.ts'
import {
  clockTriggers,
  type FrameSize,
  soundKey,
  triggerElements,
  triggerHoldSec,
  triggersForMoment,
  triggerSounds,
  triggerStartSec,
} from './timing.ts'

/** Lays a template over one clip: what is drawn and played when, and what is left out. */

/** The longest piece that is rendered in one go. */
export const SCENE_MAX_SEC = 120
export const SOUND_PLAY_MAX_SEC = 30

export interface PlannedClip extends ClipNames {
  durationSec: number
  muted?: boolean
  /** What the player wrote for this clip, by element. Without it, texts show their examples. */
  perVideoText?: Readonly<Record<string, string>>
}

export interface FrameTiming extends FrameSize {
  fps: number
}

/** An element as it is drawn once, with its final text. */
export type SceneElement = PackElement & { fromSec: number; durationSec: number }

interface Fired {
  triggerIndex: number
  /** The moment that fired it, by its place among those given; none for the clip's own clock. */
  momentIndex?: number
  category?: MomentCategory
}

export interface PlannedOverlay extends Fired {
  elements: SceneElement[]
  startSec: number
  durationSec: number
  frame: FrameTiming & { durationInFrames: number }
}

export interface PlannedSound extends Fired {
  soundId: string
  ref: SoundRef
  startSec: number
  playedSec: number
  gain: number
}

export type SkipReason =
  | 'no-trigger'
  | 'missing-context'
  | 'past-clip-end'
  | 'over-budget'
  | 'sound-unavailable'
  | 'muted-clip'

export interface Skipped extends Partial<Fired> {
  soundId?: string
  reason: SkipReason
}

export interface PackPlan {
  overlays: PlannedOverlay[]
  sounds: PlannedSound[]
  skipped: Skipped[]
}

/** What is planned, and the plan so far. */
interface Planning {
  pack: StylePack
  clip: PlannedClip
  frame: FrameTiming
  plan: PackPlan
}

/** A rule that takes effect at one time of the clip. */
interface Firing {
  trigger: PackTrigger
  fired: Fired
  moment?: PackMoment
  startSec: number
}

/** `soundLengths` holds seconds by the key of a sound. */
export function planPackOverlays(
  moments: readonly PackMoment[],
  pack: StylePack,
  clip: PlannedClip,
  frame: FrameTiming,
  soundLengths: ReadonlyMap<string, number> = new Map(),
): PackPlan {
  const plan: PackPlan = { overlays: [], sounds: [], skipped: [] }
  const planning = { pack, clip, frame, plan }
  for (const firing of [...clockFirings(pack, clip), ...momentFirings(pack, moments, plan.skipped)]) {
    const sounds = triggerSounds(pack, firing.trigger)
    for (const sound of sounds) planSound(planning, firing, sound, soundLengths.get(soundKey(sound.sound)) ?? 0)
    const elements = triggerElements(pack, firing.trigger)
    if (elements.length > 0 || sounds.length === 0) planElements(planning, firing, elements)
  }
  return {
    overlays: plan.overlays.toSorted((a, b) => a.startSec - b.startSec),
    sounds: plan.sounds.toSorted((a, b) => a.startSec - b.startSec),
    skipped: plan.skipped.toSorted((a, b) => (a.momentIndex ?? -1) - (b.momentIndex ?? -1)),
  }
}

const clockFirings = (pack: StylePack, { durationSec }: PlannedClip): Firing[] =>
  clockTriggers(pack).map((trigger) => ({
    trigger,
    fired: { triggerIndex: pack.triggers.indexOf(trigger) },
    startSec: triggerStartSec(trigger, durationSec) ?? 0,
  }))

/** The best moments come first, as there is room for only so many. */
function momentFirings(pack: StylePack, moments: readonly PackMoment[], skipped: Skipped[]): Firing[] {
  return rankMoments(moments.map((moment, momentIndex) => ({ ...moment, momentIndex }))).flatMap((moment) => {
    const { momentIndex, category, atSec } = moment
    const triggers = triggersForMoment(pack, moment)
    if (triggers.length === 0) skipped.push({ momentIndex, category, reason: 'no-trigger' })
    return triggers.map((trigger) => ({
      trigger,
      fired: { triggerIndex: pack.triggers.indexOf(trigger), momentIndex, category },
      moment,
      startSec: Math.max(0, atSec + trigger.leadSec),
    }))
  })
}

function planSound(
  { pack, clip, plan }: Planning,
  { fired, moment, startSec: firingSec }: Firing,
  { id: soundId, sound: ref, volume, offsetSec }: PackSound,
  lengthSec: number,
) {
  const startSec = moment ? Math.max(0, moment.atSec + offsetSec) : firingSec
  const skip = (reason: SkipReason) => void plan.skipped.push({ ...fired, soundId, reason })
  if (clip.muted) return skip('muted-clip')
  if (startSec >= clip.durationSec) return skip('past-clip-end')
  if (!(lengthSec > 0)) return skip('sound-unavailable')
  if (plan.sounds.length >= pack.maxSounds) return skip('over-budget')
  const playedSec = Math.min(lengthSec, SOUND_PLAY_MAX_SEC, clip.durationSec - startSec)
  plan.sounds.push({ ...fired, soundId, ref, startSec, playedSec, gain: volume })
}

function planElements(
  { pack, clip, frame, plan }: Planning,
  { trigger, fired, moment, startSec }: Firing,
  elements: readonly PackElement[],
) {
  const skip = (reason: SkipReason) => void plan.skipped.push({ ...fired, reason })
  if (startSec >= clip.durationSec) return skip('past-clip-end')
  const { drawn, isWhole } = writeTexts(elements, textTokenValues(clip, moment), clip.perVideoText)
  if (!isWhole) skip('missing-context')
  // If some texts of a moment can't be written, nothing of it is shown. Elements without a moment are independent of
  // each other.
  if (drawn.length === 0 || (moment && !isWhole)) return undefined

  const pieces = overlayPieces(startSec, triggerHoldSec(trigger, clip.durationSec, startSec), frame.fps)
  const kept = pieces.slice(0, Math.max(0, pack.maxOverlays - plan.overlays.length))
  if (kept.length < pieces.length) skip('over-budget')
  for (const [index, piece] of kept.entries()) {
    const durationSec = piece.frames / frame.fps
    plan.overlays.push({
      ...fired,
      elements: drawn.map((element) => ({
        ...element,
        fromSec: 0,
        durationSec,
        enter: index === 0 ? element.enter : 'none',
        exit: index === kept.length - 1 ? element.exit : 'none',
      })),
      startSec: piece.startSec,
      durationSec,
      frame: { ...frame, durationInFrames: piece.frames },
    })
  }
}

/**
 * Fills in the elements' texts. Leaves out those whose text can't be written, which makes the set incomplete, and those
 * that the player has left empty, which doesn't.
 */
function writeTexts(
  elements: readonly PackElement[],
  values: TokenValues,
  perVideoText: PlannedClip['perVideoText'],
): { drawn: PackElement[]; isWhole: boolean } {
  const drawn: PackElement[] = []
  let isWhole = true
  for (const element of elements) {
    const text = textOf(element)
    const isOwn = text?.perVideo === true && perVideoText !== undefined
    const content = isOwn ? perVideoTextFor(perVideoText, element.id) : fillTextTemplate(text?.content ?? '', values)
    if (content === undefined && !isOwn) isWhole = false
    if (!text) drawn.push(element)
    else if (content) drawn.push({ ...element, text: { ...text, content } } as PackElement)
  }
  return { drawn, isWhole }
}

function perVideoTextFor(texts: Readonly<Record<string, string>>, id: string): string | undefined {
  const text = Object.hasOwn(texts, id) ? texts[id]?.trim() : undefined
  return text && clampText(text, TEXT_CONTENT_MAX)
}

/** Long holds are rendered in pieces of whole frames. */
function overlayPieces(startSec: number, holdSec: number, fps: number) {
  const total = Math.max(1, Math.round(holdSec * fps))
  const most = Math.max(1, Math.floor(SCENE_MAX_SEC * fps))
  return Array.from({ length: Math.ceil(total / most) }, (_, index) => ({
    startSec: startSec + (index * most) / fps,
    frames: Math.min(most, total - index * most),
  }))
}

import { clamp } from '../../../../shared/clamp.ts'
import {
  captionsSchema,
  clipSchema,
  type ElementType,
  elementSchema,
  facecamSchema,
  MAX_PACK_SOUNDS,
  NEW_PACK_ID,
  type PackElement,
  type PackSound,
  type PackTokens,
  type PackTrigger,
  type SoundRef,
  soundSchema,
  STYLE_PACK_SCHEMA_VERSION,
  type StylePack,
  tokensSchema,
} from '../../../../shared/style-packs/pack.ts'
import { makeTrigger, newMomentRule } from './rule-edits.ts'

/**
 * Changes to a template that keep it consistent: ids are unique, no rule is empty or names a deleted element, and all
 * elements that are always visible are in a single rule for the whole clip.
 */

const DEFAULT_ELEMENT_ICON = 'tabler-trophy'

export const newPackDocument = (name: string): StylePack => ({
  id: NEW_PACK_ID,
  name,
  schemaVersion: STYLE_PACK_SCHEMA_VERSION,
  tokens: tokensSchema.parse(undefined),
  captions: captionsSchema.parse(undefined),
  facecam: facecamSchema.parse(undefined),
  clip: clipSchema.parse(undefined),
  maxOverlays: 6,
  maxSounds: 12,
  format: 'source',
  elements: [],
  sounds: [],
  triggers: [],
})

export const isSoundId = ({ sounds }: StylePack, id: string) => sounds.some((sound) => sound.id === id)
const isWholeClip = ({ on }: PackTrigger) => 'wholeClip' in on

export function uniqueElementId({ elements, sounds }: StylePack, base: string): string {
  const taken = new Set([...elements, ...sounds].map(({ id }) => id))
  for (let number = 1; ; number++) {
    const id = number === 1 ? base : `${base}-${number}`
    if (!taken.has(id)) return id
  }
}

/** The default values of a new element, in the template's colours. */
function draftOf(type: ElementType, { accent, text, surface }: PackTokens, content: string) {
  const written = { text: { content, color: text } }
  const icon = { icon: DEFAULT_ELEMENT_ICON, iconColor: accent }
  switch (type) {
    case 'text':
      return written
    case 'icon-text':
      return { ...icon, ...written }
    case 'icon-badge':
      return { fill: surface, ...icon }
    case 'icon-badge-text':
      return { fill: surface, ...icon, ...written }
    default:
      return { fill: accent }
  }
}

export function addElement(pack: StylePack, type: Exclude<ElementType, 'image'>, name: string, content = name) {
  const id = uniqueElementId(pack, type)
  const element = elementSchema.parse({ id, name, type, ...draftOf(type, pack.tokens, content) })
  pack.elements.push(element)
  return element
}

export function addImageElement(pack: StylePack, assetId: string, name: string): PackElement {
  const element = elementSchema.parse({ id: uniqueElementId(pack, 'image'), name, type: 'image', assetId })
  pack.elements.push(element)
  return element
}

/** Undefined if the template already has the most sounds allowed. */
export function addSound(pack: StylePack, sound: SoundRef, name: string): PackSound | undefined {
  if (pack.sounds.length >= MAX_PACK_SOUNDS) return undefined
  const added = soundSchema.parse({ id: uniqueElementId(pack, 'sound'), name, sound })
  pack.sounds.push(added)
  return added
}

/** Removes an element or a sound, and the rules that only had this one. Returns the number of removed rules. */
export function removePiece(pack: StylePack, id: string): number {
  pack.elements = pack.elements.filter((element) => element.id !== id)
  pack.sounds = pack.sounds.filter((sound) => sound.id !== id)
  const before = pack.triggers.length
  detachWhere(pack, id, () => true)
  return before - pack.triggers.length
}

/** Removes ids from the rules that the template doesn't contain any more. */
export function forgetGonePieces(pack: StylePack) {
  const known = new Set([...pack.elements, ...pack.sounds].map(({ id }) => id))
  for (const id of new Set(pack.triggers.flatMap(({ elementIds }) => elementIds)))
    if (!known.has(id)) removePiece(pack, id)
}

/**
 * Removes an id from some of the rules. Rules that become empty are deleted, and those with only sounds left lose their
 * duration.
 */
function detachWhere(pack: StylePack, id: string, isMeant: (trigger: PackTrigger) => boolean) {
  pack.triggers = pack.triggers.filter((trigger) => {
    if (!isMeant(trigger)) return true
    trigger.elementIds = trigger.elementIds.filter((each) => each !== id)
    if (trigger.elementIds.every((each) => isSoundId(pack, each))) {
      delete trigger.durationSec
      delete trigger.durationPct
    }
    return trigger.elementIds.length > 0
  })
}

/** How many rules would be removed together with it. */
export const soleTriggerCount = ({ triggers }: StylePack, id: string) =>
  triggers.filter(({ elementIds }) => elementIds.length === 1 && elementIds[0] === id).length

export function moveElement(pack: StylePack, id: string, position: number) {
  const from = pack.elements.findIndex((element) => element.id === id)
  const [element] = from < 0 ? [] : pack.elements.splice(from, 1)
  if (!element) return
  pack.elements.splice(clamp(position, 0, pack.elements.length), 0, element)
  mergeWholeClipTriggers(pack)
  for (const trigger of pack.triggers) trigger.elementIds = inDrawingOrder(pack, trigger.elementIds)
}

/** Inserts the copy right after the element. It is shown whenever the original is. */
export function duplicateElement(pack: StylePack, id: string, name: string): PackElement | undefined {
  const index = pack.elements.findIndex((element) => element.id === id)
  const element = pack.elements[index]
  if (!element) return undefined
  const copy = {
    ...(JSON.parse(JSON.stringify(element)) as PackElement),
    id: uniqueElementId(pack, element.type),
    name,
  }
  pack.elements.splice(index + 1, 0, copy)
  for (const { elementIds } of pack.triggers) {
    const at = elementIds.indexOf(id)
    if (at >= 0) elementIds.splice(at + 1, 0, copy.id)
  }
  return copy
}

/** The rounding as a share of the possible one; undefined for elements without corners. */
export function elementRoundness(element: PackElement): number | undefined {
  if (element.type === 'circle' || !('sizeUnits' in element)) return undefined
  if (element.roundness !== undefined) return element.roundness
  const height = 'heightUnits' in element ? element.heightUnits : undefined
  const side = Math.min(element.sizeUnits, height ?? element.sizeUnits)
  const radius = 'cornerRadiusUnits' in element ? element.cornerRadiusUnits : 0
  return side > 0 ? Math.min(1, radius / (side / 2)) : 0
}

export const isOnWholeClip = ({ triggers }: StylePack, id: string) =>
  triggers.some((trigger) => isWholeClip(trigger) && trigger.elementIds.includes(id))

/** Makes the element visible for the whole clip. */
export function putOnWholeClip(pack: StylePack, id: string) {
  const whole = pack.triggers.find(isWholeClip)
  if (!whole) pack.triggers.push(makeTrigger({ wholeClip: true }, [id]))
  else if (!whole.elementIds.includes(id)) whole.elementIds.push(id)
  detachWhere(pack, id, (trigger) => !isWholeClip(trigger))
  mergeWholeClipTriggers(pack)
}

/** The ids of a rule, with sounds at the end. */
function inDrawingOrder({ elements }: StylePack, ids: Iterable<string>) {
  const order = new Map(elements.map(({ id }, index) => [id, index]))
  const rankOf = (id: string) => order.get(id) ?? order.size
  return [...ids].toSorted((a, b) => rankOf(a) - rankOf(b))
}

/** Joins all rules for the whole clip into one. */
function mergeWholeClipTriggers(pack: StylePack) {
  const [first, ...others] = pack.triggers.filter(isWholeClip)
  if (!first) return
  first.elementIds = inDrawingOrder(pack, new Set([first, ...others].flatMap(({ elementIds }) => elementIds)))
  pack.triggers = pack.triggers.filter((trigger) => !others.includes(trigger))
}

/** Ends that the element is always visible. Until the player chooses something else, it is shown after kills. */
export function takeOffWholeClip(pack: StylePack, id: string) {
  detachWhere(pack, id, isWholeClip)
  if (!pack.triggers.some(({ elementIds }) => elementIds.includes(id)))
    pack.triggers.push(newMomentRule(id, isSoundId(pack, id)))
}

export function addMomentRule(pack: StylePack, id: string) {
  if (!isSoundId(pack, id)) detachWhere(pack, id, isWholeClip)
  pack.triggers.push(newMomentRule(id, isSoundId(pack, id)))
}

export function toggleTriggerMember(pack: StylePack, position: number, id: string) {
  const trigger = pack.triggers[position]
  if (!trigger) return
  if (trigger.elementIds.includes(id)) detachWhere(pack, id, (each) => each === trigger)
  else if (isSoundId(pack, id)) trigger.elementIds.push(id)
  else if (isWholeClip(trigger)) putOnWholeClip(pack, id)
  else {
    trigger.elementIds = inDrawingOrder(pack, [...trigger.elementIds, id])
    detachWhere(pack, id, isWholeClip)
  }
}

/** Call it after a rule was changed to apply to the whole clip. */
export function sweepWholeClipTrigger(pack: StylePack, position: number) {
  const trigger = pack.triggers[position]
  if (!trigger || !isWholeClip(trigger)) return
  for (const id of trigger.elementIds) if (!isSoundId(pack, id)) detachWhere(pack, id, (each) => !isWholeClip(each))
  mergeWholeClipTriggers(pack)
}

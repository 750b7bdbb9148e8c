import type { PackTrigger, StylePack } from '../../../../shared/style-packs/pack.ts'
import { isBlockingProblem, packProblems, type PackProblemMap } from './pack-checks.ts'
import { forgetGonePieces, newPackDocument } from './pack-edits.ts'

/**
 * Keeps the preview working while a draft has errors: replaces the broken parts by their last valid version. Returns
 * undefined if that isn't enough.
 */

const PASSES = 3

export const copyOf = (pack: StylePack) => JSON.parse(JSON.stringify(pack)) as StylePack

const hasBlocking = (problems: PackProblemMap) => [...problems.keys()].some(isBlockingProblem)

export function drawablePack(draft: StylePack, lastGood: StylePack | undefined): StylePack | undefined {
  let candidate = copyOf(draft)
  let problems = packProblems(candidate)
  for (let pass = 0; pass < PASSES && hasBlocking(problems); pass++) {
    candidate = repair(candidate, problems, lastGood)
    problems = packProblems(candidate)
  }
  return hasBlocking(problems) ? lastGood : candidate
}

function repair(draft: StylePack, problems: PackProblemMap, lastGood: StylePack | undefined): StylePack {
  const good = lastGood ?? newPackDocument('')
  const broken = new Set<string>()
  const fields: Partial<StylePack> = {}
  for (const key of [...problems.keys()].filter(isBlockingProblem)) {
    const [, owner = '', rest = ''] = /^(.*)\/(.*)$/.exec(key) ?? []
    const field = rest.split('.')[0] as keyof StylePack
    if (owner === 'pack') Object.assign(fields, { [field]: good[field] })
    else broken.add(owner)
  }

  /** Replaces broken elements or sounds by the last valid version with the same id. */
  const mended = <Piece extends { id: string }>(kind: string, pieces: readonly Piece[], known: readonly Piece[]) =>
    pieces.flatMap((piece, index) => {
      if (!broken.has(`${kind}:${piece.id || index}`)) return [piece]
      return known.find(({ id }) => id === piece.id) ?? []
    })
  const triggers = draft.triggers.flatMap((trigger, index) => {
    if (!broken.has(`trigger:${index}`)) return [trigger]
    const known = good.triggers[index]
    return known && sameShape(known, trigger) ? [known] : []
  })
  const repaired = copyOf({
    ...draft,
    ...fields,
    elements: mended('element', draft.elements, good.elements),
    sounds: mended('sound', draft.sounds, good.sounds),
    triggers,
  })
  forgetGonePieces(repaired)
  return repaired
}

/** Whether two rules have the same kind of condition and the same elements. */
const sameShape = (a: PackTrigger, b: PackTrigger) =>
  JSON.stringify([Object.keys(a.on)[0], 'moment' in a.on && a.on.moment, a.elementIds]) ===
  JSON.stringify([Object.keys(b.on)[0], 'moment' in b.on && b.on.moment, b.elementIds])

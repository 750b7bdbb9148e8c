import { MAX_CUT_POINTS, type CutPlan } from '../../../../shared/records/vod.ts'
import { clampToBounds, type Bounds, type Span } from '../timeline/span.ts'

/**
 * The sections that the player cuts out of a stream recording. Each becomes a clip. They are sorted and never overlap.
 * An edit that changes nothing returns the same list.
 */

const MIN_SECTION_SEC = 1

export interface CutSection extends Span {
  label?: string
}
export interface IndexedSection extends CutSection {
  index: number
}

type Sections = readonly CutSection[]
type Edge = 'start' | 'end'

const isRising = (points: readonly number[]) =>
  points.every((point, place) => Number.isFinite(point) && point >= (points[place - 1] ?? 0))

export function sectionsFromCutPlan(plan: CutPlan | undefined, durationSec: number): CutSection[] {
  if (!plan || !(durationSec > 0)) return []
  const { points, removed } = plan
  if (removed.length !== points.length + 1 || !isRising(points)) return []
  const edges = [0, ...points, durationSec].map((edge) => Math.min(edge, durationSec))
  return removed.flatMap((isRemoved, piece) => {
    const [startSec = 0, endSec = 0] = edges.slice(piece, piece + 2)
    return !isRemoved && endSec - startSec >= MIN_SECTION_SEC ? { startSec, endSec } : []
  })
}

export function cutPlanFromSections(sections: Sections, durationSec: number): CutPlan {
  const pieces: { endSec: number; isRemoved: boolean }[] = []
  let reachedSec = 0
  for (const { startSec, endSec } of sections) {
    if (startSec > reachedSec) pieces.push({ endSec: startSec, isRemoved: true })
    pieces.push({ endSec, isRemoved: false })
    reachedSec = endSec
  }
  if (pieces.length === 0 || reachedSec < durationSec) pieces.push({ endSec: durationSec, isRemoved: true })
  return {
    points: pieces.slice(0, -1).map(({ endSec }) => endSec),
    removed: pieces.map(({ isRemoved }) => isRemoved),
  }
}

/** Whether the recording can store this many sections. */
export const fitsCutPlan = (sections: Sections, durationSec: number) =>
  cutPlanFromSections(sections, durationSec).points.length <= MAX_CUT_POINTS

export const indexSections = (sections: Sections): IndexedSection[] =>
  sections.map((section, index) => ({ ...section, index }))

/** The index of the section that contains this time, or -1. */
export const sectionAt = (sections: Sections, atSec: number) =>
  sections.findIndex(({ startSec, endSec }) => startSec <= atSec && atSec < endSec)

/** A new section is as long as a tenth of what is visible. */
export const defaultSectionLengthSec = (viewSec: number) => clampToBounds(viewSec / 10, { min: 5, max: 60 })

/** Adds a section around a free time. It is shorter than `wanted` if its neighbours leave less room. */
export function addSectionAround(sections: Sections, atSec: number, wanted: Span, durationSec: number): Sections {
  const isFree = atSec >= 0 && atSec < durationSec && sectionAt(sections, atSec) < 0
  if (!isFree) return sections
  const following = sections.findIndex(({ startSec }) => startSec > atSec)
  const place = following < 0 ? sections.length : following
  const startSec = Math.max(wanted.startSec, sections[place - 1]?.endSec ?? 0)
  const endSec = Math.min(wanted.endSec, sections[place]?.startSec ?? durationSec)
  return endSec - startSec >= MIN_SECTION_SEC ? sections.toSpliced(place, 0, { startSec, endSec }) : sections
}

export const addSectionAt = (sections: Sections, atSec: number, lengthSec: number, durationSec: number) =>
  addSectionAround(sections, atSec, { startSec: atSec, endSec: atSec + lengthSec }, durationSec)

export function sectionEdgeBounds(sections: Sections, index: number, edge: Edge, durationSec: number): Bounds {
  const section = sections[index]
  if (!section) return { min: 0, max: 0 }
  return edge === 'start'
    ? { min: sections[index - 1]?.endSec ?? 0, max: section.endSec - MIN_SECTION_SEC }
    : { min: section.startSec + MIN_SECTION_SEC, max: sections[index + 1]?.startSec ?? durationSec }
}

export function moveSectionEdge(
  sections: Sections,
  index: number,
  edge: Edge,
  toSec: number,
  durationSec: number,
): Sections {
  const section = sections[index]
  if (!section) return sections
  const sec = clampToBounds(toSec, sectionEdgeBounds(sections, index, edge, durationSec))
  return sections.with(index, { ...section, [`${edge}Sec`]: sec })
}

export const removeSection = (sections: Sections, index: number): Sections =>
  sections[index] ? sections.toSpliced(index, 1) : sections

/** The times that are in no section. */
export function removedGaps(sections: Sections, durationSec: number): Span[] {
  const starts = [0, ...sections.map(({ endSec }) => endSec)]
  return starts
    .map((startSec, place) => ({ startSec, endSec: sections[place]?.startSec ?? durationSec }))
    .filter(({ startSec, endSec }) => endSec > startSec)
}

/**
 * The index of the section before or after the active one or, if none is active, beside the playhead; -1 if there is
 * none.
 */
export function neighbourSection(
  sections: Sections,
  { activeIndex, atSec }: { activeIndex: number | undefined; atSec: number },
  direction: -1 | 1,
): number {
  if (activeIndex !== undefined) return sections[activeIndex + direction] ? activeIndex + direction : -1
  return direction > 0
    ? sections.findIndex(({ startSec }) => startSec > atSec)
    : sections.findLastIndex(({ startSec }) => startSec < atSec)
}

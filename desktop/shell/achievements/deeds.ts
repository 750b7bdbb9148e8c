import { z } from 'zod'

/** What counts towards achievements but only the host can see: three totals, and two things that count once. */
export interface Deeds {
  clips: number
  snips: number
  styledRenders: number
  styleSaved: boolean
  vodExported: boolean
}

export const noDeeds: Deeds = { clips: 0, snips: 0, styledRenders: 0, styleSaved: false, vodExported: false }
const names = Object.keys(noDeeds) as (keyof Deeds)[]

const total = z.int().min(0).catch(0)
const flag = z.boolean().catch(false)
export const deeds = z.object({ clips: total, snips: total, styledRenders: total, styleSaved: flag, vodExported: flag })

/** Combines two records: numbers with `combine`, and what was done in either of them counts as done. */
export const join = (one: Deeds, other: Deeds, combine: (one: number, other: number) => number): Deeds => ({
  clips: combine(one.clips, other.clips),
  snips: combine(one.snips, other.snips),
  styledRenders: combine(one.styledRenders, other.styledRenders),
  styleSaved: one.styleSaved || other.styleSaved,
  vodExported: one.vodExported || other.vodExported,
})

export const add = (one: Deeds, other: Deeds) => join(one, other, (a, b) => a + b)

/** The fields of `now` that differ from `before`. */
export const changes = (now: Deeds, before: Deeds): Partial<Deeds> =>
  Object.fromEntries(names.flatMap((name) => (now[name] === before[name] ? [] : [[name, now[name]]])))

export const isSame = (one: Deeds, other: Deeds) => names.every((name) => one[name] === other[name])

export const deedsOf = (record: Deeds): Deeds => deeds.parse(record)

/*
 * Checks a template against the schema and turns the issues into problems that can be looked up by
 * owner and field. `packProblems` builds the map; the other helpers work on its keys and entries,
 * to tell whether drawing is affected, to pick the problems of one owner or to word a message.
 * `packReadiness` is independent of the schema: it only asks whether there is something to show
 * and a rule that shows it.
 */
import type { z } from 'zod'
import { changesFrame, type StylePack, stylePackSchema } from '../../../../shared/style-packs/pack.ts'

/** An error that prevents saving the template, by the field in which it is. */

export interface FieldProblem {
  code: string
  message: string
  minimum?: number
  maximum?: number
}
/** The keys look like "element:title/text.content", "sound:hit/volume", "trigger:0/on.marker" or "pack/name". */
export type PackProblemMap = ReadonlyMap<string, FieldProblem>

/** What must be added before other errors matter. */
export type Readiness = 'ready' | 'needs-content' | 'needs-trigger'

export function packReadiness(pack: StylePack): Readiness {
  // One element or sound is enough as content, but then a rule is required. A template with
  // neither can be ready without rules if it changes the frame.
  if (pack.elements.length + pack.sounds.length > 0) return pack.triggers.length > 0 ? 'ready' : 'needs-trigger'
  return changesFrame(pack) ? 'ready' : 'needs-content'
}

export function packProblems(pack: StylePack): PackProblemMap {
  const problems = new Map<string, FieldProblem>()
  for (const issue of stylePackSchema.safeParse(pack).error?.issues ?? []) {
    const key = problemKey(pack, issue.path)
    // Only the first issue of a field is kept.
    if (!problems.has(key)) problems.set(key, problemOf(issue))
  }
  return problems
}

function problemKey({ elements, sounds }: StylePack, path: readonly PropertyKey[]): string {
  // The path ['elements', 0, 'text', 'content'] is split into the list, the position "0" and the
  // field "text.content". With the id "title", the key becomes "element:title/text.content".
  const [list, position, ...rest] = path.map(String)
  const field = rest.join('.')
  const index = Number(position)
  // `||` also replaces an empty id by the position. `repair` in drawable-pack.ts builds its keys
  // by the same rule, so both must change together, or broken pieces would no longer be found.
  if (position !== undefined && list === 'elements') return `element:${elements[index]?.id || position}/${field}`
  if (position !== undefined && list === 'sounds') return `sound:${sounds[index]?.id || position}/${field}`
  if (position !== undefined && list === 'triggers') return `trigger:${position}/${field}`
  // An issue with a whole list has no position and ends up here, for example as "pack/elements".
  return `pack/${path.join('.')}`
}

function problemOf(issue: z.core.$ZodIssue): FieldProblem {
  const { code = 'custom', message } = issue
  // Strings get a code of their own and no limits, since `problemText` would otherwise present a
  // minimum length as the lowest value.
  if (issue.code === 'too_small' && issue.origin === 'string') return { code: 'empty', message }
  const { minimum, maximum } = issue as { minimum?: number | bigint; maximum?: number | bigint }
  return {
    code,
    message,
    ...(minimum !== undefined && { minimum: Number(minimum) }),
    ...(maximum !== undefined && { maximum: Number(maximum) }),
  }
}

const HARMLESS = new Set(['pack/elements', 'pack/triggers', 'pack/name', 'pack/description'])

/** False for errors that prevent saving, but not drawing. */
export const isBlockingProblem = (key: string) => !HARMLESS.has(key) && !/^(element|sound):.*\/name$/.test(key)

/** The errors of one element, sound or rule, by field. `owner` looks like "element:title". */
export const problemsUnder = (problems: PackProblemMap, owner: string): PackProblemMap =>
  new Map(
    [...problems]
      .filter(([key]) => key.startsWith(`${owner}/`))
      .map(([key, problem]) => [key.slice(owner.length + 1), problem]),
  )

type Translate = (key: string, values: Record<string, unknown>) => string
const ERRORS = 'pages.captures.stylePacks.editor.errors'

export function problemText(t: Translate, { code, message, minimum: min, maximum: max }: FieldProblem): string {
  if (code === 'empty') return t(`${ERRORS}.empty`, {})
  // Must come before the single limits: if both are known, the whole range is shown, whichever end
  // was exceeded.
  if (min !== undefined && max !== undefined) return t(`${ERRORS}.range`, { min, max })
  if (code === 'too_big' && max !== undefined) return t(`${ERRORS}.atMost`, { max })
  if (code === 'too_small' && min !== undefined) return t(`${ERRORS}.atLeast`, { min })
  return message
}

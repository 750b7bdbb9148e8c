import { z } from 'zod'
import { parseJson } from '../../../shared/parse-json.ts'
import { cameraRegion, optionalText } from '../vods/vod-checks.ts'

/** What the lines of a stream's journal hold. Their `t` tells them apart; times are epoch milliseconds. */

const onlyTrue = z.literal(true).optional().catch(undefined)

const moment = z.object({
  t: z.literal('m'),
  atMs: z.number(),
  category: z.string(),
  owGameId: z.string(),
  gameName: optionalText,
  label: optionalText,
  context: z
    .record(z.string(), z.union([z.string(), z.number(), z.boolean()]))
    .optional()
    .catch(undefined),
  round: z.number().optional().catch(undefined),
  aceEligible: onlyTrue,
  countsByRound: onlyTrue,
})
const game = z.object({
  t: z.literal('g'),
  atMs: z.number(),
  gameName: z.string().refine((name) => name.trim() !== ''),
})
const camera = z.object({ t: z.literal('c'), atMs: z.number(), region: cameraRegion })

const line = z.discriminatedUnion('t', [
  z.object({ t: z.literal('start'), startedMs: z.number() }),
  z.object({ t: z.literal('end'), endedMs: z.number() }),
  game,
  camera,
  moment,
])

export type JournalLine = z.infer<typeof line>
export type NotedMoment = z.infer<typeof moment>

/** A crash may have cut a line off, and a later version may write others: what cannot be read is left out. */
export function parseJournal(text: string): JournalLine[] {
  return text.split('\n').flatMap((each) => line.safeParse(parseJson(each)).data ?? [])
}

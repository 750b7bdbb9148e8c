import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { PACK_FORMATS } from '../../../shared/style-packs/pack.ts'
import { renderJobRequestSchema } from '../../../shared/style-packs/render-request.ts'
import type { Store } from '../data/store.ts'
import { notFound } from '../http/refusal.ts'
import type { Notifications } from '../notifications/notifications.ts'
import type { Player } from '../people/records.ts'
import type { RenderQuote } from './records.ts'
import type { Renders } from './renders.ts'

const named = z.object({ id: z.string().max(64), name: z.string().max(64) })

/** What a template would draw on the clips of an order, as calculated by the player's computer. */
export const quotePlan = z.object({
  pack: named.extend({ format: z.enum(PACK_FORMATS) }).nullable(),
  /** All of the player's templates, if the assistant hasn't chosen one yet. */
  packs: z.array(named).max(1000),
  clips: z
    .array(
      z.object({
        clipId: z.string(),
        request: renderJobRequestSchema.optional(),
        unavailable: z.string().optional(),
        skipped: z.int().min(0),
      }),
    )
    .max(4),
})

interface QuotesOptions {
  store: Store
  renders: Renders
  notifications: Notifications
}

/**
 * Renders that a player's AI assistant orders. Only the player's computer knows the clips, so it must plan them first.
 */
export function createRenderQuotes({ store, renders, notifications }: QuotesOptions) {
  const quotes = store.table<RenderQuote>('render-quotes', ({ quoteId }) => quoteId)

  function findOwn({ userId }: Player, quoteId: string) {
    const quote = quotes.get(quoteId)
    if (quote?.ownerId !== userId) throw notFound('order')
    return quote
  }

  return {
    order(userId: string, clipIds: readonly string[], packId?: string) {
      const quoteId = randomUUID()
      quotes.put({ quoteId, ownerId: userId, status: 'ASKED', clips: [] })
      const wanted = { clipIds: clipIds.join(), ...(packId && { packId }) }
      notifications.signal(userId, 'ASSISTANT_RENDER', { quoteId, stage: 'quote', ...wanted })
      return quoteId
    },
    /** Stores the plan, and starts the render if there is anything to draw or play. */
    async plan(player: Player, quoteId: string, { pack, clips }: z.infer<typeof quotePlan>) {
      if (findOwn(player, quoteId).status !== 'ASKED') return
      const requests = clips.flatMap(({ request }) => request ?? [])
      if (!pack || requests.length === 0) return
      quotes.change(quoteId, { status: 'STARTED', packId: pack.id, format: pack.format })
      const started: RenderQuote['clips'][number][] = []
      for (const request of requests) {
        const { jobIds, alreadyRendered, sounds } = await renders.start(player, request)
        started.push({
          clipBasename: request.clipBasename,
          overlays: request.overlays.map(({ startSec, frame }) => ({
            startSec,
            durationSec: frame.durationInFrames / frame.fps,
          })),
          jobIds,
          alreadyRendered,
          sounds: sounds.flatMap(({ index, ...sound }) => {
            const cue = request.sounds?.[index]
            return cue ? [{ ...sound, startSec: cue.startSec, gain: cue.gain }] : []
          }),
        })
      }
      quotes.change(quoteId, { clips: started })
      notifications.signal(player.userId, 'ASSISTANT_RENDER', { quoteId, stage: 'started' })
    },
    started(player: Player, quoteId: string) {
      const { packId, format, clips } = findOwn(player, quoteId)
      if (!packId || !format) throw notFound('render')
      return { packId, format, clips }
    },
    /** Renders that were started while none of the player's computers was connected. */
    unadopted: ({ userId }: Player) =>
      quotes.filter(({ ownerId, status }) => ownerId === userId && status === 'STARTED').map(({ quoteId }) => quoteId),
    adopt(player: Player, quoteId: string) {
      quotes.change(findOwn(player, quoteId).quoteId, { status: 'ADOPTED' })
    },
  }
}

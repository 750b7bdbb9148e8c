/*
 * Speaks with the service about rendering: builds the request from a plan, sends it, and later
 * asks how a single job is doing. Answers pass through tolerant schemas, so that a damaged side
 * detail doesn't spoil a whole answer. The request carries a digest of the template that leaves
 * its sounds out. Network trouble and refusals come back as plain values, which lets callers
 * choose between giving up and going on offline.
 */
import { createHash } from 'node:crypto'
import { isMap, isSeq, parseDocument } from 'yaml'
import { z } from 'zod'
import { parseJson } from '../../../shared/parse-json.ts'
import type { StylePack } from '../../../shared/style-packs/pack.ts'
import { STYLE_PACK_PARSE_OPTIONS } from '../../../shared/style-packs/pack-text.ts'
import type { PackPlan } from '../../../shared/style-packs/planning.ts'
import type { RenderJobAnswer, RenderJobRequest } from '../../../shared/style-packs/render-request.ts'
import { isLost, type ServiceApi } from '../../service/service-api.ts'

/** Has the service render a template's animated parts as films. */
export interface RenderJobs {
  /**
   * The two failures are kept apart because an apply may go on without the service when it is
   * unreachable, but not when it has refused.
   */
  start(request: RenderJobRequest): Promise<RenderJobAnswer | 'refused' | 'unreachable'>
  state(jobId: string): Promise<JobState>
}

/**
 * Pending also covers a question that failed for the moment; lost means that waiting longer won't
 * bring the film.
 */
type JobState = { state: 'pending' } | { state: 'lost' } | { state: 'ready'; url: string }

export const webAddress = z.url({ protocol: /^https?$/ })
const jobIds = z.array(z.string()).catch([])
/**
 * The fallback works on whole lists: one sound with a bad address empties the list of sounds,
 * while the jobs stay usable.
 */
const startedJobs = z.object({
  jobIds,
  enqueued: z.int().min(0).optional().catch(undefined),
  alreadyRendered: jobIds,
  sounds: z.array(z.object({ index: z.int().min(0), url: webAddress, playedSec: z.number().catch(0) })).catch([]),
})
const job = z.object({ status: z.string(), result: z.string().nullish() })
const film = z.object({ url: webAddress, expiresAt: z.union([z.string(), z.number()]).nullish() })

const digest = (text: string) => createHash('sha256').update(text).digest('hex')

/**
 * A digest of a template's visible parts. Sounds don't count, so that films can still be used when only a sound has
 * changed.
 */
function packRenderHash(source: string, { sounds }: Pick<StylePack, 'sounds'>): string {
  const { merge, logLevel } = STYLE_PACK_PARSE_OPTIONS
  const document = parseDocument(source, { merge, logLevel })
  // A template without these keys is hashed as it was written, so even a changed comment gives a
  // new digest.
  if (!document.has('sounds') && !document.has('maxSounds')) return digest(source)
  document.delete('sounds')
  document.delete('maxSounds')
  const soundIds = new Set(sounds.map(({ id }) => id))
  const triggers = document.get('triggers')
  if (isSeq(triggers))
    triggers.items = triggers.items.filter((trigger) => {
      // With "boom" as a sound, a trigger for [title, boom] shrinks to [title], and one for [boom]
      // alone is dropped. Otherwise a trigger that merely plays a sound would change the digest.
      const ids = isMap(trigger) ? trigger.get('elementIds') : undefined
      // A trigger without a list of elements can't be tied to sounds, so it stays.
      if (!isSeq(ids)) return true
      ids.items = ids.items.filter((id) => !soundIds.has(String(id)))
      return ids.items.length > 0
    })
  return digest(String(document))
}

export function renderJobRequest(
  clipBasename: string,
  pack: StylePack,
  source: string,
  { overlays, sounds }: PackPlan,
): RenderJobRequest {
  // Positions matter here: overlayIndex is the place in the plan, and the service's answer refers
  // to sounds by their place in this list.
  return {
    clipBasename,
    packId: pack.id,
    packHash: packRenderHash(source, pack),
    overlays: overlays.map(({ startSec, elements, frame }, overlayIndex) => ({
      overlayIndex,
      startSec,
      elements,
      frame,
    })),
    ...(sounds.length > 0 && {
      sounds: sounds.map(({ ref, startSec, playedSec, gain }) => ({ ref, startSec, playedSec, gain })),
    }),
  }
}

export function createRenderJobs(service: Pick<ServiceApi, 'call'>): RenderJobs {
  return {
    async start(request) {
      const ask = () => service.call('POST /api/render-jobs', { body: request }, { answer: startedJobs })
      const first = await ask()
      // Asked a second time just when the first answer was lost, and not after a refusal.
      const answer = isLost(first) ? await ask() : first // the same film is drawn only once
      // Where the service gives no usable count, all overlays asked for are taken as enqueued.
      if (answer.ok) return { ...answer.body, enqueued: answer.body.enqueued ?? request.overlays.length }
      // Status 0 means that no answer came at all.
      if (answer.status === 0) {
        console.warn('[overlays] could not reach the backend to enqueue', answer.message)
        return 'unreachable'
      }
      console.warn(`[overlays] the backend refused the render jobs: ${answer.status}`)
      return 'refused'
    },
    async state(jobId) {
      const answer = await service.call('GET /api/jobs/:jobId', { jobId }, { answer: job })
      // A service that no longer knows the job will never finish it.
      if (!answer.ok) return { state: answer.status === 404 ? 'lost' : 'pending' }
      const { status, result: place } = answer.body
      if (status === 'FAILED') return { state: 'lost' }
      if (status !== 'SUCCEEDED') return { state: 'pending' }
      // The result is JSON inside a string; if it doesn't fit the schema, data is undefined and
      // the job ends up as lost.
      const result = film.safeParse(parseJson(place ?? '')).data
      // A film without an expiry counts as valid. So does one with an unreadable date, since
      // comparing NaN gives false.
      const hasExpired = result?.expiresAt ? new Date(result.expiresAt).getTime() <= Date.now() : false
      return result && !hasExpired ? { state: 'ready', url: result.url } : { state: 'lost' }
    },
  }
}

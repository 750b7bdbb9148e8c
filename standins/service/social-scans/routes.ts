/*
 * Takes a scan from its announcement to its result. A player announces a sound, uploads it to the
 * address in the answer, starts the scan and then asks for its state until it is done or has
 * failed. The stored state leads through these steps, while a set in memory keeps one process from
 * running the same scan twice.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { notFound, Refusal } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { HOP_SAMPLES, hearPeople, type Scores, SAMPLE_RATE, WINDOW_SAMPLES } from './hear-people.ts'
import type { SocialScan } from './records.ts'

const ADDRESS_MS = 3_600_000
const MAX_SECONDS = 48 * 3600

/**
 * Coerced because the query holds text. A missing parameter is `null`, which becomes 0 and fails
 * the minimum of 1.
 */
const seconds = z.coerce.number().int().min(1).max(MAX_SECONDS)
const announcement = z.object({
  durationSeconds: seconds,
  bytes: z
    .int()
    .positive()
    .max(2 ** 30),
})

const soundOf = (id: string) => `social-scans/${id}.ogg`
const resultOf = (id: string) => `social-scans/${id}.json`

export function socialScanRoutes({ store, files, clipMedia, now }: Service): Route[] {
  const scans = store.table<SocialScan>('social-scans', ({ id }) => id)
  // Scans that this process is working on. It is empty after a restart, although the stored state
  // may still be `running`, and that lets the next request for the state begin the work again.
  const underWay = new Set<string>()

  // A scan of another player gets the same answer as one that doesn't exist, so the answer doesn't
  // reveal it.
  function findOwn(userId: string, id: string) {
    const scan = scans.get(id)
    if (scan?.ownerId !== userId) throw notFound('scan')
    return scan
  }

  // The rows fill up while the sound is read, and the result is saved only after the end. At
  // 16,000 samples a second, each row covers 0.975 seconds and begins 0.48 seconds after the one
  // before.
  async function listen({ id, ownerId }: SocialScan) {
    const rows: Scores[] = []
    const sound = { playerId: ownerId, rate: SAMPLE_RATE, mostSeconds: MAX_SECONDS }
    await clipMedia.readSamples(soundOf(id), sound, (samples) => hearPeople(samples, rows))
    const result = { windowSamples: WINDOW_SAMPLES, hopSamples: HOP_SAMPLES, sampleRate: SAMPLE_RATE, rows }
    await files.save(resultOf(id), Buffer.from(JSON.stringify(result)))
  }

  /** Searches the sound, and deletes it afterwards, because people's voices may not be kept. */
  async function run(scan: SocialScan) {
    const { id } = scan
    // Nothing is awaited between this check and the next line, so two calls can't both get past
    // it.
    if (underWay.has(id)) return
    underWay.add(id)
    try {
      await listen(scan)
      // Follows the saving of the result, because `done` makes the state request hand out its
      // address.
      scans.change(id, { state: 'done' })
    } catch (error) {
      console.warn('[service] a social scan failed:', error)
      scans.change(id, { state: 'failed', error: 'the sound could not be read' })
    }
    await files.remove(soundOf(id))
    underWay.delete(id)
  }

  return [
    route('GET /api/social-scans/quote', { access: 'player' }, ({ query }) => {
      if (!seconds.safeParse(query.get('durationSeconds')).success)
        throw new Refusal(400, 'INVALID', 'durationSeconds is not the length of a stream')
      return { available: true }
    }),
    route(
      'POST /api/social-scans/uploads',
      { access: 'player', body: announcement, perMinute: 20 },
      ({ player, body }) => {
        const id = randomUUID()
        scans.put({ id, ownerId: player.userId, state: 'announced' })
        return reply(201, {
          uploadId: id,
          uploadUrl: files.uploadAddress(soundOf(id), 'audio/ogg', body.bytes, now() + ADDRESS_MS),
        })
      },
    ),
    route(
      'POST /api/social-scans/:scanId/start',
      { access: 'player', body: z.object({}) },
      async ({ player, params }) => {
        const scan = findOwn(player.userId, params.scanId)
        const { id, state } = scan
        if (state !== 'announced') return
        // The state is still `announced` here, so the player can try again once the upload has
        // finished.
        if (!(await files.admit(soundOf(id)))) throw new Refusal(409, 'NOT_UPLOADED', 'The sound has not arrived yet')
        scans.change(id, { state: 'running' })
        // Not awaited, so the answer doesn't wait for the whole sound to be analysed.
        void run(scan)
      },
    ),
    route('GET /api/social-scans/:scanId', { access: 'player' }, ({ player, params }) => {
      const scan = findOwn(player.userId, params.scanId)
      const { id, state, error } = scan
      if (state === 'running') void run(scan) // the service may have been restarted meanwhile
      return { state, error, resultUrl: state === 'done' ? files.address(resultOf(id)) : undefined }
    }),
  ]
}

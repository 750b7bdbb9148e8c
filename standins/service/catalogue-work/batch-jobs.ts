/*
 * Imitates batch jobs that run elsewhere, without any timer or background work. A job is stored
 * with its start and end, and its status is worked out from the clock whenever someone asks.
 * `submit` takes games that are waiting for one type of enrichment, and `import` clears their
 * marks once the time is up. The games of failed requests keep their marks, so a later job can
 * pick them up.
 */
import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import { notFound, Refusal } from '../http/refusal.ts'
import { ENRICHMENT_TYPES, type EnrichmentType, type GameMarks } from './game-marks.ts'

/** A job for many games that runs on another system. Its results are imported when it is complete. */
interface BatchJob {
  batchId: string
  enrichmentType: EnrichmentType
  gameIds: readonly string[]
  createdAt: number
  startsAt: number
  /**
   * Time in milliseconds, like the two above. From this moment on the job counts as completed.
   */
  endsAt: number
  /** Why the job ended early. A failed one starts again once, at `startsAt`. */
  end?: { status: 'failed' | 'expired' | 'cancelled'; errors: readonly { code?: string; message: string }[] }
}

const MINUTE_MS = 60_000
const VALIDATION_MS = 15_000
const WORK_MS = 1.5 * MINUTE_MS
const MOST_GAMES = 250
const GAMES_A_REQUEST = 5
/** Every twentieth request fails. */
const FAILS_EVERY = 20

const requestsOf = ({ gameIds }: BatchJob) => Math.ceil(gameIds.length / GAMES_A_REQUEST)
/**
 * 250 games make 50 requests, of which 2 fail. With fewer than 20 requests none does.
 */
const failuresOf = (job: BatchJob) => Math.floor(requestsOf(job) / FAILS_EVERY)

function statusOf({ end, startsAt, endsAt }: BatchJob, now: number) {
  // An early end counts until `startsAt`. After that the same record goes through the usual states
  // as a retry, though `end` is still in it.
  if (end && now < startsAt) return end.status
  // A submitted job is validating for its first 15 seconds, in progress until 90 seconds, and
  // completed from then on.
  if (now < startsAt + VALIDATION_MS) return 'validating'
  return now < endsAt ? 'in_progress' : 'completed'
}

export function createBatchJobs({ store, gameMarks, now }: { store: Store; gameMarks: GameMarks; now: () => number }) {
  const jobs = store.table<BatchJob>(
    'batch-jobs',
    ({ batchId }) => batchId,
    (time) => sampleJobs(time, gameMarks),
  )

  /** Why another job of this type would be useless, if it would. */
  function reasonToSkip(type: EnrichmentType) {
    const ofType = jobs.filter(({ enrichmentType }) => enrichmentType === type)
    const states = new Set(ofType.map((job) => statusOf(job, now())))
    // Checked before "failed", so a running job is the reason given when there is also one waiting
    // for its retry. Expired, cancelled and completed jobs don't stop a new one.
    if (states.has('validating') || states.has('in_progress')) return 'already_in_flight'
    if (states.has('failed')) return 'already_queued_for_retry'
    // Gives false when games are waiting, which `submit` takes as no reason to skip.
    return gameMarks.gamesWith(type).length === 0 && 'nothing_pending'
  }

  return {
    /** Newest first. */
    list: () =>
      jobs
        .all()
        .toSorted((a, b) => b.createdAt - a.createdAt)
        .map((job) => {
          const status = statusOf(job, now())
          // The end counts here only while it is also the current status, so a job that is being
          // retried shows its requests again.
          const total = status === 'validating' || job.end?.status === status ? 0 : requestsOf(job)
          // Negative while a job waits for its retry, but `total` is 0 then, and so `completed` is
          // 0 as well.
          const share = Math.min(1, (now() - job.startsAt) / (job.endsAt - job.startsAt))
          // Failures show up when the job is done. With 210 games there are 42 requests: halfway
          // 21 are completed, and at the end 40 are completed and 2 failed.
          const failed = status === 'completed' ? failuresOf(job) : 0
          return {
            batchId: job.batchId,
            enrichmentType: job.enrichmentType,
            status,
            total,
            completed: total && Math.floor(total * share) - failed,
            failed,
            recordCount: job.gameIds.length,
            createdAt: Math.floor(job.createdAt / 1000),
            errors: job.end?.status === status ? job.end.errors.map(({ code, message }) => ({ code, message })) : [],
          }
        }),
    pendingCounts: () => Object.fromEntries(ENRICHMENT_TYPES.map((type) => [type, gameMarks.gamesWith(type).length])),
    submit(enrichmentType: EnrichmentType) {
      const reason = reasonToSkip(enrichmentType)
      if (reason) return { status: 'skipped', reason }
      // At most 250 games go into one job. Those beyond that keep waiting and are still in the
      // pending count.
      const { batchId } = jobs.put({
        batchId: `batch_${randomUUID()}`,
        enrichmentType,
        gameIds: gameMarks.gamesWith(enrichmentType).slice(0, MOST_GAMES),
        createdAt: now(),
        startsAt: now(),
        endsAt: now() + WORK_MS,
      })
      return { status: 'submitted', reason: undefined, batchId }
    },
    /** Games that were imported before aren't counted again. */
    import(batchId: string) {
      const job = jobs.get(batchId)
      if (!job) throw notFound('batch')
      if (statusOf(job, now()) !== 'completed') throw new Refusal(409, 'NOT_COMPLETED', 'This batch is not complete')
      const errors = failuresOf(job) * GAMES_A_REQUEST
      // The failed requests are taken to be the first ones. For 210 games, 2 failures make 10
      // errors, so the first 10 games are left out and the other 200 are cleared.
      return { updated: gameMarks.clear(job.enrichmentType, job.gameIds.slice(errors)), errors }
    },
  }
}

/** Sample jobs, some of which have failed. One that failed for lack of room starts again automatically. */
function sampleJobs(now: number, gameMarks: GameMarks): BatchJob[] {
  // Times are given in minutes from now. Without `startsIn` a job starts when it was created, and
  // the id holds its age, so two samples of one type need different ages.
  const job = (
    enrichmentType: EnrichmentType,
    minutesAgo: number,
    size: number,
    { startsIn = -minutesAgo, minutes = 20, end }: { startsIn?: number; minutes?: number; end?: BatchJob['end'] } = {},
  ): BatchJob => ({
    batchId: `batch_${enrichmentType}_${minutesAgo}`,
    enrichmentType,
    gameIds: gameMarks.gamesWith(enrichmentType).slice(0, size),
    createdAt: now - minutesAgo * MINUTE_MS,
    startsAt: now + startsIn * MINUTE_MS,
    endsAt: now + (startsIn + minutes) * MINUTE_MS,
    ...(end && { end }),
  })
  // A billion minutes is about 1,900 years, so `statusOf` goes on reporting how these jobs ended.
  const never = { startsIn: 1e9 }
  // Covers the states at the start: one in progress, one that failed and runs again in 30 minutes,
  // one completed, one expired and one cancelled.
  return [
    job('tag_mapping', 26, 210, { minutes: 45 }),
    job('theme_inference', 52, 120, {
      startsIn: 30,
      end: {
        status: 'failed',
        errors: [
          { code: 'token_limit_exceeded', message: 'Enqueued token limit reached. Retry once others are done.' },
        ],
      },
    }),
    job('description', 190, 240),
    job('content_safety', 1700, 30, {
      ...never,
      end: { status: 'expired', errors: [{ message: 'Not done within 24 hours.' }] },
    }),
    job('description', 4400, 100, { ...never, end: { status: 'cancelled', errors: [] } }),
  ]
}

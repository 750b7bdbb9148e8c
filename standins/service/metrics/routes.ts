/*
 * Answers the metrics request of admins with figures from the service's stores, its job and
 * traffic counters and the Node process, mixed with made-up samples. Each block carries its own
 * `OK` or `WARN`, and the overall state is derived from them. The helpers are closures over one
 * `service` and use its clock, apart from the latency and runtime measurements.
 */
import { stat } from 'node:fs/promises'
import type { HealthState, Metrics } from '../../../shared/service/management/metrics.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { DAY_MS } from './job-counts.ts'
import { samplePipelines } from './pipelines.ts'
import { createRuntimeReader } from './runtime.ts'

const STUCK_MS = 10 * 60_000
const BAD_PERCENT = 1

const warnIf = (isBad: boolean): HealthState => (isBad ? 'WARN' : 'OK')

/** Made-up figures for what a service of many machines would have in addition. */
const samples: Pick<Metrics, 'services' | 'connections'> = {
  services: [
    { name: 'redis', state: 'OK', latencyMs: 1, uptimeSeconds: 3_564_000 },
    { name: 'python', state: 'WARN', latencyMs: 1240, uptimeSeconds: 11_520 },
  ],
  connections: { state: 'OK', active: 14, max: 40, usagePercent: 35, idle: 9, pending: 0 },
}

/** The state of the service, for those who run it. */
export function metricsRoutes(service: Service): Route[] {
  const { clips, posts, renders, mailbox, mediaJobs, traffic, folder, now } = service
  // Created once, outside the handler, because the reader remembers the processor time of its last
  // call. A new reader for each request would measure next to no time.
  const readRuntime = createRuntimeReader()
  const isOfLastDay = (time: string) => Date.parse(time) > now() - DAY_MS

  async function storeLatency() {
    const start = performance.now()
    await stat(folder)
    return performance.now() - start
  }

  function clipProcessing() {
    const all = [
      ...clips.forFigures(),
      ...posts.forFigures().map((post) => ({ createdAt: post.createdAt, status: posts.processingOf(post) })),
    ]
    const processing = all.filter(({ status }) => status === 'PROCESSING')
    // Counts from the creation of the content, so with a limit of 10 minutes a clip made 11
    // minutes ago is stuck.
    const stuck = processing.filter(({ createdAt }) => Date.parse(createdAt) < now() - STUCK_MS).length
    const failed = all.filter(({ status, createdAt }) => status === 'FAILED' && isOfLastDay(createdAt)).length
    return { state: warnIf(stuck > 0), processing: processing.length, stuck, failedLastDay: failed }
  }

  function jobQueues() {
    const drawn = renders.forFigures()
    // All unfinished renders have this status, and the first of them counts as running: 3 queued
    // renders give 2 waiting and 1 running, and none gives 0 for both.
    const waiting = drawn.filter(({ status }) => status === 'QUEUED')
    const drawnWith = (wanted: string) =>
      drawn.filter(({ status, createdAt }) => status === wanted && isOfLastDay(createdAt)).length
    // Sorting as text puts ISO times in order. `oldest` is undefined if the queue is empty.
    const [oldest] = waiting.map(({ createdAt }) => createdAt).toSorted()
    // Defaults for what a queue doesn't report. They have to be spread first, so that real figures
    // replace them.
    const idle = { waiting: 0, running: 0, oldestWaitSeconds: null, failedLastDay: 0 }
    return [
      { ...idle, type: 'clip-media', ...mediaJobs.figures() },
      {
        type: 'template-render',
        // Renders are made one after another.
        waiting: Math.max(0, waiting.length - 1),
        running: Math.min(1, waiting.length),
        oldestWaitSeconds: oldest && waiting.length > 1 ? (now() - Date.parse(oldest)) / 1000 : null,
        succeededLastDay: drawnWith('SUCCEEDED'),
        failedLastDay: drawnWith('FAILED'),
      },
      {
        ...idle,
        type: 'email',
        succeededLastDay: mailbox.newestFirst().filter(({ sentAt }) => isOfLastDay(sentAt)).length,
      },
    ].map((queue) => ({ ...queue, state: warnIf(queue.failedLastDay > 0) }))
  }

  return [
    route('GET /api/metrics', { access: 'admin' }, async () => {
      const [runtime, processing, queues, pipelines] = [
        readRuntime(),
        clipProcessing(),
        jobQueues(),
        samplePipelines(now()),
      ]
      const { uptimeSeconds } = runtime
      const answers = traffic.figures()
      const drawing = queues.find(({ type }) => type === 'template-render')
      const services: Metrics['services'] = [
        { name: 'database', state: 'OK', latencyMs: await storeLatency(), uptimeSeconds },
        ...samples.services,
        { name: 'render', state: drawing?.state ?? 'OK', latencyMs: null, uptimeSeconds },
      ]
      // Exactly 1 percent is still `OK`: 2 errors in 200 requests pass, 3 give 1.5 percent and
      // warn.
      const blocks = {
        runtime,
        connections: samples.connections,
        clipProcessing: processing,
        traffic: { state: warnIf(answers.errorRatePercent > BAD_PERCENT), ...answers },
      }
      // A single `WARN` is enough to change the overall state. This looks at all queues, but the
      // filter below can't hide one that warns, as such a queue has at least one failure.
      const isAllWell = [...services, ...Object.values(blocks), ...queues, ...pipelines.runs].every(
        ({ state }) => state === 'OK',
      )
      return {
        overall: warnIf(!isAllWell),
        generatedAt: new Date(now()).toISOString(),
        services,
        ...blocks,
        jobQueues: queues.filter(
          (queue) => queue.waiting + queue.running + queue.succeededLastDay + queue.failedLastDay > 0,
        ),
        pipelines,
      }
    }),
  ]
}

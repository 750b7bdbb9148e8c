import { Refusal } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { ENRICHMENT_TYPES } from './game-marks.ts'

function typeIn(query: URLSearchParams) {
  const type = ENRICHMENT_TYPES.find((each) => each === query.get('enrichmentType'))
  if (!type) throw new Refusal(400, 'INVALID', 'There is no such enrichment')
  return type
}

/** The tasks and batch jobs that staff start for the whole catalogue. */
export function catalogueWorkRoutes({ batchJobs, catalogueTasks, gameMarks }: Service): Route[] {
  return [
    route('POST /api/management/tasks/:task', { access: 'admin' }, ({ params }) => {
      catalogueTasks.start(params.task)
      return reply(202)
    }),
    route('POST /api/management/tasks/icon-backfill/retry-failed', { access: 'admin' }, () => ({
      reset: gameMarks.clear('icon-lookup-failed'),
    })),

    route('GET /api/management/batch-enrichment/jobs', { access: 'admin' }, () => ({ jobs: batchJobs.list() })),
    route('GET /api/management/batch-enrichment/pending-counts', { access: 'admin' }, () => batchJobs.pendingCounts()),
    route('POST /api/management/batch-enrichment/submit', { access: 'admin' }, ({ query }) => [
      batchJobs.submit(typeIn(query)),
    ]),
    route('POST /api/management/batch-enrichment/import/:batchId', { access: 'admin' }, ({ params }) =>
      batchJobs.import(params.batchId),
    ),
    route('POST /api/management/batch-enrichment/reset-overtagged', { access: 'admin' }, ({ query }) => {
      const found = gameMarks.gamesWith('overtagged')
      if (query.get('dryRun') === 'true') return { reset: found.length }
      gameMarks.set('tag_mapping', found)
      return { reset: gameMarks.clear('overtagged', found) }
    }),
  ]
}

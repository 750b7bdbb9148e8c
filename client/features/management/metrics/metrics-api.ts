/*
 * Reads the metrics for the management console with a single request. `METRICS` is handed to `ask`
 * as the shape that the answer needs, and `readResult` wraps the outcome. There is no state, so
 * every caller of `useMetricsApi` shares one object.
 */
import { ask } from '../../../core/service/ask.ts'
import { readResult } from '../../../core/service/quiet.ts'

export type {
  HealthState,
  JobQueue,
  Metrics,
  PipelineRun,
  ServiceHealth,
} from '../../../../shared/service/management/metrics.ts'

const RUNTIME = { heapUsedMb: 0, heapMaxMb: 0, heapPercent: 0, cpuPercent: 0, uptimeSeconds: 0 } as const
const METRICS = {
  generatedAt: '',
  services: [{ name: '' }],
  runtime: RUNTIME,
  connections: {},
  traffic: { errorRatePercent: 0, averageMs: 0, slowestMs: 0 },
  jobQueues: { nothingOr: [{ type: '' }] },
  pipelines: { nothingOr: { runs: [{ name: '' }] } },
} as const

const metricsApi = {
  getMetrics: () => readResult(ask('GET /api/metrics', {}, { needs: METRICS }), 'Failed to fetch metrics:'),
}

export const useMetricsApi = () => metricsApi

export type HealthState = 'OK' | 'WARN' | 'DOWN' | 'UNKNOWN'

/** How the service is, at one moment. */
export interface Metrics {
  readonly overall: HealthState
  readonly generatedAt: string
  readonly services: readonly ServiceHealth[]
  /** Of the instance that answered. */
  readonly runtime: {
    readonly state: HealthState
    readonly instance: string
    readonly heapUsedMb: number
    readonly heapMaxMb: number
    readonly heapPercent: number
    readonly cpuPercent: number
    readonly liveThreads: number
    readonly uptimeSeconds: number
  }
  readonly connections: {
    readonly state: HealthState
    readonly active: number
    readonly max: number
    readonly usagePercent: number
    readonly idle: number
    readonly pending: number
  }
  readonly clipProcessing?: {
    readonly state: HealthState
    readonly processing?: number
    readonly stuck?: number
    readonly failedLastDay?: number
  } | null
  /** Since the instance started. */
  readonly traffic: {
    readonly state: HealthState
    readonly requests: number
    readonly serverErrors: number
    readonly errorRatePercent: number
    readonly averageMs: number
    readonly slowestMs: number
  }
  readonly jobQueues?: readonly JobQueue[] | null
  readonly pipelines?: {
    readonly overdue: number
    readonly total: number
    readonly runs: readonly PipelineRun[]
  } | null
}

export interface ServiceHealth {
  readonly name: 'database' | 'redis' | 'python' | 'render'
  readonly state: HealthState
  readonly latencyMs: number | null
  readonly uptimeSeconds: number | null
}

export interface JobQueue {
  readonly type: string
  readonly state: HealthState
  readonly waiting: number
  readonly running: number
  readonly oldestWaitSeconds: number | null
  readonly succeededLastDay: number
  readonly failedLastDay: number
}

export interface PipelineRun {
  readonly name: string
  /** An overdue one is a warning. */
  readonly state: HealthState
  readonly lastRunAt?: string | null
  readonly nextDueAt?: string | null
}

export interface MetricsCalls {
  'GET /api/metrics': { answer: Metrics }
}

/** What the service has others find out about games. */
export type EnrichmentType = 'tag_mapping' | 'description' | 'content_safety' | 'theme_inference'

/** Work on the catalogue that the service has handed out, to be imported once it is done. */
export interface BatchJob {
  readonly batchId: string
  /** One of these, or one that we don't know. */
  readonly enrichmentType: EnrichmentType | (string & {})
  readonly status: 'validating' | 'in_progress' | 'completed' | 'failed' | 'expired' | 'cancelled' | (string & {})
  /** Missing or 0 while it isn't known. */
  readonly total?: number
  readonly completed?: number
  readonly failed?: number
  readonly recordCount?: number
  /** In seconds. */
  readonly createdAt?: number
  readonly errors?: readonly { readonly code?: string; readonly message: string }[]
}

/** Skipped where there was no use in it. */
export interface Submission {
  readonly status?: 'submitted' | 'skipped' | (string & {})
  readonly reason?: string
}

export interface CatalogueCalls {
  /** Starts work that the service does by itself; its log tells how it went. */
  'POST /api/management/tasks/:task': object
  /** Answers how many games may be looked up again. */
  'POST /api/management/tasks/icon-backfill/retry-failed': { answer: { readonly reset: number } }

  'GET /api/management/batch-enrichment/jobs': { answer: { readonly jobs: readonly BatchJob[] } }
  /** How many games wait for each type; below 0 where the service couldn't count. */
  'GET /api/management/batch-enrichment/pending-counts': { answer: Readonly<Record<string, number>> }
  'POST /api/management/batch-enrichment/submit': {
    query: { enrichmentType: EnrichmentType }
    answer: readonly Submission[]
  }
  'POST /api/management/batch-enrichment/import/:batchId': {
    query: { enrichmentType: BatchJob['enrichmentType'] }
    answer: { readonly updated: number; readonly errors: number }
  }
  'POST /api/management/batch-enrichment/reset-overtagged': {
    query: { maxTags: number; dryRun: boolean }
    answer: { readonly reset: number }
  }
}

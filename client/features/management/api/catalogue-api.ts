import { api, authJsonConfig, longTimeoutApi, path } from '../../../core/service/http.ts'
import { logged } from '../../../core/service/quiet.ts'

export const ENRICHMENT_TYPES = ['tag_mapping', 'description', 'content_safety', 'theme_inference'] as const
export type EnrichmentType = (typeof ENRICHMENT_TYPES)[number]

/** Work on the catalogue that the service has handed out, to be imported once it is done. */
export interface BatchJob {
  readonly batchId: string
  readonly enrichmentType: string
  /** `validating`, `in_progress`, `completed`, `failed`, `expired`, `cancelled`, or one that we don't know. */
  readonly status: string
  /** Missing or 0 while it isn't known. */
  readonly total?: number
  readonly completed?: number
  readonly failed?: number
  readonly recordCount?: number
  /** In seconds. */
  readonly createdAt?: number
  readonly errors?: readonly { readonly code?: string; readonly message: string }[]
}

interface Submission {
  readonly status?: string
  readonly reason?: string
}

const JOBS = '/api/management/batch-enrichment'

/** Work that the service does by itself once it is started; its log tells how it went. */
export const CATALOGUE_TASKS = {
  triggerEmbeddingRecomputation: ['recompute-embeddings', 'Failed to trigger embedding recomputation:'],
  triggerExplicitContentCleanup: ['clean-explicit-content', 'Failed to trigger explicit content cleanup:'],
  triggerExternalPopularityIngest: ['ingest-external-popularity', 'Failed to trigger external popularity ingest:'],
  triggerIGDBEnrichment: ['enrich-igdb', 'Failed to trigger IGDB enrichment:'],
  triggerIGDBGapFill: ['igdb-gap-fill', 'Failed to trigger IGDB gap-fill:'],
  triggerGameTitleBackfill: ['backfill-game-titles', 'Failed to trigger game title backfill:'],
  triggerLanguageBackfill: ['backfill-languages', 'Failed to trigger language backfill:'],
  triggerGameTitleConsolidation: ['consolidate-game-titles', 'Failed to trigger game title consolidation:'],
  triggerGameTitleRenormalize: ['renormalize-game-titles', 'Failed to trigger game title re-normalize:'],
  triggerExternalDescriptionCleanup: [
    'sanitize-external-descriptions',
    'Failed to trigger external description cleanup:',
  ],
  triggerSteamExplicitRescan: ['rescan-steam-explicit', 'Failed to trigger Steam explicit rescan:'],
  triggerExplicitFlagReevaluation: ['reevaluate-explicit-flags', 'Failed to trigger explicit flag re-evaluation:'],
  triggerEpicGamesFetch: ['fetch-epic-games', 'Failed to trigger Epic games fetch:'],
  triggerNintendoGamesFetch: ['fetch-nintendo-games', 'Failed to trigger Nintendo games fetch:'],
  triggerPlayStationGamesFetch: ['fetch-playstation-games', 'Failed to trigger PlayStation games fetch:'],
  triggerSteamGamesFetch: ['fetch-steam-games', 'Failed to trigger Steam games fetch:'],
  triggerXboxGamesFetch: ['fetch-xbox-games', 'Failed to trigger Xbox games fetch:'],
} as const
export type CatalogueTask = keyof typeof CATALOGUE_TASKS

export const catalogueApi = {
  startTask(name: CatalogueTask) {
    const [task, failure] = CATALOGUE_TASKS[name]
    return logged(api.post(path`/api/management/tasks/${task}`, undefined, authJsonConfig()), failure)
  },
  /** Answers how many games may be looked up again. */
  retryFailedIconLookups: async () => {
    const call = api.post<{ reset: number }>(
      '/api/management/tasks/icon-backfill/retry-failed',
      undefined,
      authJsonConfig(),
    )
    return (await logged(call, 'Failed to retry failed icon lookups:')).reset
  },
  getBatchEnrichmentJobs: () =>
    logged(
      api.get<{ jobs?: readonly BatchJob[] }>(`${JOBS}/jobs`, authJsonConfig()),
      'Failed to get batch enrichment jobs:',
    ),
  /** How many games wait for each type; below 0 where the service couldn't count. */
  getBatchEnrichmentPendingCounts: () =>
    logged(
      api.get<Readonly<Record<string, number>>>(`${JOBS}/pending-counts`, authJsonConfig()),
      'Failed to get batch enrichment pending counts:',
    ),
  submitBatchEnrichment: (enrichmentType: EnrichmentType) =>
    logged(
      api.post<readonly Submission[] | Submission>(`${JOBS}/submit`, undefined, {
        ...authJsonConfig(),
        query: { enrichmentType },
      }),
      'Failed to submit batch enrichment:',
    ),
  importBatchEnrichment: (jobId: string, enrichmentType: string) =>
    logged(
      longTimeoutApi.post<{ updated: number; errors: number }>(`${JOBS}${path`/import/${jobId}`}`, undefined, {
        ...authJsonConfig(),
        query: { enrichmentType },
      }),
      'Failed to import batch enrichment:',
    ),
  resetOvertaggedGames: (maxTags: number, dryRun: boolean) =>
    logged(
      longTimeoutApi.post<{ reset: number }>(`${JOBS}/reset-overtagged`, undefined, {
        ...authJsonConfig(),
        query: { maxTags, dryRun },
      }),
      'Failed to reset over-tagged games:',
    ),
}

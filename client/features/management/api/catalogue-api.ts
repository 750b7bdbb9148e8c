/*
 * Lets staff start the catalogue's tasks and manage batch jobs that enrich its games. Reads go
 * through `readResult`; calls that change something go through `logged`, each with its own failure
 * text. Simple tasks share `startTask` and a table, while calls with parameters or a needed answer
 * have their own methods. A batch is submitted first and later imported by its id.
 */
import type { EnrichmentType, Submission } from '../../../../shared/service/management/catalogue.ts'
import { ask } from '../../../core/service/ask.ts'
import { httpStatusOf, LONG_TIMEOUT_MS } from '../../../core/service/http.ts'
import { logged, readResult } from '../../../core/service/quiet.ts'

export type { BatchJob, EnrichmentType } from '../../../../shared/service/management/catalogue.ts'

/** Tasks that the service carries out by itself. Its log contains the results. */
const CATALOGUE_TASKS = {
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
/**
 * Derived from the table, so a new entry there can be started at once and an unknown name doesn't
 * compile.
 */
export type CatalogueTask = keyof typeof CATALOGUE_TASKS

/**
 * Treats a job as submitted even if the answer can't be used, so that staff don't see a failure
 * and submit the same job twice.
 */
async function submitBatch(enrichmentType: EnrichmentType): Promise<readonly Submission[]> {
  try {
    // The `await` is needed: without it, a failed request would leave this function before `catch`
    // could handle it.
    return await ask('POST /api/management/batch-enrichment/submit', { query: { enrichmentType } }, { needs: [{}] })
  } catch (error) {
    // The service has accepted the job, but its answer has an unknown form.
    if (httpStatusOf(error) === 200) return []
    // Other failures are passed on, so that `submitBatchEnrichment` can log them.
    throw error
  }
}

export const catalogueApi = {
  // Looks up the path and the failure text by name: 'triggerIGDBGapFill' posts to the task
  // 'igdb-gap-fill'. No fields are needed from the answer, so a result says nothing about how the
  // task ended.
  startTask(name: CatalogueTask) {
    const [task, failure] = CATALOGUE_TASKS[name]
    return logged(ask('POST /api/management/tasks/:task', { task }), failure)
  },
  /** Returns how many icons can be looked up again. */
  retryFailedIconLookups: async () => {
    // The answer is an object, of which only the number in `reset` is handed on.
    const call = ask('POST /api/management/tasks/icon-backfill/retry-failed', {}, { needs: { reset: 0 } })
    return (await logged(call, 'Failed to retry failed icon lookups:')).reset
  },
  // Each job needs a `batchId`, because `importBatchEnrichment` puts it into the path.
  getBatchEnrichmentJobs: () =>
    readResult(
      ask('GET /api/management/batch-enrichment/jobs', {}, { needs: { jobs: [{ batchId: '' }] } }),
      'Failed to get batch enrichment jobs:',
    ),
  // Requires an object but none of its fields, so a caller must expect that a count is missing.
  getBatchEnrichmentPendingCounts: () =>
    readResult(
      ask('GET /api/management/batch-enrichment/pending-counts', {}, { needs: {} }),
      'Failed to get batch enrichment pending counts:',
    ),
  // An empty list can also mean that the job was accepted with an unreadable answer, so don't take
  // it for a failure.
  submitBatchEnrichment: (enrichmentType: EnrichmentType) =>
    logged(submitBatch(enrichmentType), 'Failed to submit batch enrichment:'),
  // Accepts any text as the type, unlike the submission, so the compiler doesn't catch a wrong
  // one. The longer time limit applies because the import runs within the request.
  importBatchEnrichment: (batchId: string, enrichmentType: string) =>
    logged(
      ask(
        'POST /api/management/batch-enrichment/import/:batchId',
        { batchId, query: { enrichmentType } },
        { timeoutMs: LONG_TIMEOUT_MS, needs: {} },
      ),
      'Failed to import batch enrichment:',
    ),
  // `dryRun` is only passed on in the query; nothing here behaves differently for it, and the time
  // limit is the same.
  resetOvertaggedGames: (maxTags: number, dryRun: boolean) =>
    logged(
      ask(
        'POST /api/management/batch-enrichment/reset-overtagged',
        { query: { maxTags, dryRun } },
        { timeoutMs: LONG_TIMEOUT_MS, needs: {} },
      ),
      'Failed to reset over-tagged games:',
    ),
}

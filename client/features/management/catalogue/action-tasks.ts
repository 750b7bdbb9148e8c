/*
 * Puts together the tasks that staff can start for the catalogue, grouped by section. Most are
 * made by `oneShotTask` from the name of a task, or from a function if the outcome contains a
 * number. Batch jobs need `submission`, because the service can accept the request and still skip
 * the job. Nothing starts here: the tasks are objects whose `start` is called later.
 */
import type { EnrichmentType } from '../api/catalogue-api.ts'
import { useManagementApi } from '../api/management-api.ts'
import { oneShotTask, type OneShotTask } from './one-shot-tasks.ts'

/**
 * The limit of tags handed to `resetOvertaggedGames`.
 */
const MOST_TAGS = 6

/**
 * Has to cover each `EnrichmentType`, and its keys also decide which batch tasks exist and in what
 * order.
 */
export const ENRICHMENTS: Readonly<Record<EnrichmentType, { label: string; question: string; icon: string }>> = {
  tag_mapping: { label: 'batchTagMapping', question: 'batchTagConfirmMessage', icon: 'tabler-tag' },
  description: { label: 'batchDescription', question: 'batchDescConfirmMessage', icon: 'tabler-notes' },
  content_safety: { label: 'batchContentSafety', question: 'batchSafetyConfirmMessage', icon: 'tabler-shield-check' },
  theme_inference: { label: 'batchThemeInference', question: 'batchThemeConfirmMessage', icon: 'tabler-palette' },
}

/**
 * Texts for known reasons. Any other reason falls back to `batchSubmitNothing`.
 */
const SKIPPED: Readonly<Record<string, string>> = {
  already_in_flight: 'batchSubmitSkipped',
  already_queued_for_retry: 'batchSubmitAlreadyQueued',
}

/** A task that starts a batch job for all games that wait for an enrichment. */
function submission(type: EnrichmentType, onSubmitted: () => void): OneShotTask {
  const { submitBatchEnrichment } = useManagementApi()
  const { label, question } = ENRICHMENTS[type]
  return {
    label,
    question,
    failure: 'batchSubmitError',
    async start() {
      // `finally` calls `onSubmitted` after a failure, too, and the rejection still reaches the
      // caller, which then shows `failure`.
      const answers = await submitBatchEnrichment(type).finally(onSubmitted)
      // Counts as skipped if every answer says so. The check of the length is needed because
      // `every` is true for an empty array.
      const isSkipped = answers.length > 0 && answers.every(({ status }) => status === 'skipped')
      if (!isSkipped) return { text: 'batchSubmitSuccess' }
      // The first answer's reason stands for all. `already_in_flight` gives `batchSubmitSkipped`,
      // while `nothing_pending` isn't in the table and gives `batchSubmitNothing`.
      return { text: SKIPPED[answers[0]?.reason ?? ''] ?? 'batchSubmitNothing', isSkipped }
    },
  }
}

/** The tasks in the section "Action Triggers", with their headings. */
export function actionTasks(onSubmitted: () => void) {
  // Uses the wrapper form of `oneShotTask` below, so that `reset` becomes a value in the success
  // text.
  const { retryFailedIconLookups, resetOvertaggedGames } = useManagementApi()
  return {
    contentSafetySection: [
      oneShotTask('rescanSteamExplicit', 'triggerSteamExplicitRescan', { severity: 'warn' }),
      oneShotTask('cleanExplicit', 'triggerExplicitContentCleanup', { severity: 'warn' }),
      oneShotTask('reevaluateExplicit', 'triggerExplicitFlagReevaluation'),
    ],
    catalogSection: [
      oneShotTask('igdbGapFill', 'triggerIGDBGapFill', { words: 'gapFill' }),
      oneShotTask('externalPopularityIngest', 'triggerExternalPopularityIngest', { words: 'externalPopularity' }),
      oneShotTask('iconRetry', async () => ({ reset: await retryFailedIconLookups() })),
      oneShotTask('languageBackfill', 'triggerLanguageBackfill'),
    ],
    pathlumeSection: [oneShotTask('recomputeEmbeddings', 'triggerEmbeddingRecomputation', { words: 'embedding' })],
    aiBatchSection: [
      ...(Object.keys(ENRICHMENTS) as EnrichmentType[]).map((type) => submission(type, onSubmitted)),
      oneShotTask('resetOvertagged', async () => ({ reset: (await resetOvertaggedGames(MOST_TAGS, false)).reset }), {
        severity: 'warn',
      }),
    ],
  }
}

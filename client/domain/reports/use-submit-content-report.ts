/*
 * Sends reports to the service, for players and guests by different routes, and withdraws them.
 * Failed calls don't reach the caller as exceptions: the HTTP status is turned into a named
 * result, and whatever has no name becomes `error` and is logged. `submit` picks the route from
 * the session and shows a toast for refusals, while the other functions leave messages to the
 * caller.
 */
import { useI18n } from 'vue-i18n'
import type { ReportRequest } from '../../../shared/service/reports.ts'
import { ask } from '../../core/service/ask.ts'
import { failureText, httpStatusOf } from '../../core/service/http.ts'
import { unlessMade, untilGone } from '../../core/service/quiet.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'

export type { ReportReason, ReportTarget } from '../../../shared/service/reports.ts'

type Refusal = 'duplicate' | 'sanctioned' | 'rateLimited' | 'notFound' | 'error'
/**
 * `reportId?: never` lets callers read `reportId` without first checking `result`.
 */
export type ReportOutcome =
  | { readonly result: 'created'; readonly reportId?: string }
  | { readonly result: Refusal; readonly reportId?: never }

const REFUSALS: Readonly<Record<number, Refusal>> = {
  409: 'duplicate',
  403: 'sanctioned',
  429: 'rateLimited',
  404: 'notFound',
}

async function outcomeOf(sending: Promise<{ reportId?: string | null } | undefined | void>): Promise<ReportOutcome> {
  try {
    // An answer without an id, or with a null one, still counts as created; the key is then left
    // out.
    const reportId = (await sending)?.reportId
    return { result: 'created', ...(reportId && { reportId }) }
  } catch (error) {
    // A failure without a status looks up 0, which has no entry and so ends as `error`.
    const refusal = REFUSALS[httpStatusOf(error) ?? 0]
    if (!refusal) console.error('Failed to create content report:', failureText(error))
    return { result: refusal ?? 'error' }
  }
}

const RECEIPT = { nothingOr: {} } as const

const createReport = (body: ReportRequest) =>
  outcomeOf(unlessMade(() => ask('POST /api/content-reports', { body }, { needs: RECEIPT })))

/** Guests are offered to report nothing else. */
const createGuestReport = (body: ReportRequest) =>
  outcomeOf(
    unlessMade(() => ask('POST /api/guest/reports', { body: body as ReportRequest<'POST'> }, { needs: RECEIPT })),
  )

/** A report that is gone counts as withdrawn; one that a moderator has acted on stays. */
async function withdrawReport(reportId: string): Promise<'withdrawn' | 'actioned' | 'error'> {
  try {
    await untilGone(() => ask('DELETE /api/content-reports/:reportId', { reportId }))
    return 'withdrawn'
  } catch (error) {
    if (httpStatusOf(error) === 409) return 'actioned'
    console.error('Failed to withdraw content report:', failureText(error))
    return 'error'
  }
}

/** Tells the moderators about what players made. */
export function useSubmitContentReport() {
  const { t } = useI18n()
  const session = useAuthenticationStore()
  const toast = useKestovaToast()

  /** Says why a report was refused; what follows a report that is there, now or before, is the caller's choice. */
  async function submit(request: ReportRequest): Promise<ReportOutcome> {
    // Read before the wait, so that the toast fits the route taken even if the session changes
    // meanwhile.
    const { isGuest } = session
    const outcome = await (isGuest ? createGuestReport(request) : createReport(request))
    const { result } = outcome
    if (result === 'created' || result === 'duplicate') return outcome
    // Only the rate limit has a text of its own for guests.
    toast.showError(t(`toast.contentReport.${result === 'rateLimited' && isGuest ? 'guestRateLimited' : result}`))
    return outcome
  }

  return { submit, createReport, createGuestReport, withdrawReport }
}

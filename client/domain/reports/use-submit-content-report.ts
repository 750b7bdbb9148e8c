import { useI18n } from 'vue-i18n'
import {
  api,
  authJsonConfig,
  failureText,
  httpStatusOf,
  optionalAuthJsonConfig,
  path,
} from '../../core/service/http.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'

/** What players may report; guests only posts and comments. */
export type ReportTarget =
  | 'POST'
  | 'COMMENT'
  | 'RATING'
  | 'PLAYLIST'
  | 'ACTIVITY'
  | 'BLOG_POST'
  | 'CLOUD_CLIP'
  | 'STYLE_PACK'
  | 'STYLE_SOUND'
  | 'USER_PROFILE'

export interface ReportRequest {
  readonly targetType: ReportTarget
  readonly targetId: string
  readonly reportReason: string
  readonly reportDescription: string | null
}

type Refusal = 'duplicate' | 'sanctioned' | 'rateLimited' | 'notFound' | 'error'
export type ReportOutcome =
  | { readonly result: 'created'; readonly reportId?: string }
  | { readonly result: Refusal; readonly reportId?: never }

const REFUSALS: Readonly<Record<number, Refusal>> = {
  409: 'duplicate',
  403: 'sanctioned',
  429: 'rateLimited',
  404: 'notFound',
}

async function outcomeOf(sending: Promise<{ reportId?: string } | undefined>): Promise<ReportOutcome> {
  try {
    const reportId = (await sending)?.reportId
    return { result: 'created', ...(reportId && { reportId }) }
  } catch (error) {
    const refusal = REFUSALS[httpStatusOf(error) ?? 0]
    if (!refusal) console.error('Failed to create content report:', failureText(error))
    return { result: refusal ?? 'error' }
  }
}

const createReport = (request: ReportRequest) => outcomeOf(api.post('/api/content-reports', request, authJsonConfig()))

const createGuestReport = (request: ReportRequest) =>
  outcomeOf(api.post('/api/guest/reports', request, optionalAuthJsonConfig()))

/** A report that is gone counts as withdrawn; one that a moderator has acted on stays. */
async function withdrawReport(reportId: string): Promise<'withdrawn' | 'actioned' | 'error'> {
  try {
    await api.delete(path`/api/content-reports/${reportId}`, authJsonConfig())
    return 'withdrawn'
  } catch (error) {
    const status = httpStatusOf(error)
    if (status === 404) return 'withdrawn'
    if (status === 409) return 'actioned'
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
    const { isGuest } = session
    const outcome = await (isGuest ? createGuestReport(request) : createReport(request))
    const { result } = outcome
    if (result === 'created' || result === 'duplicate') return outcome
    toast.showError(t(`toast.contentReport.${result === 'rateLimited' && isGuest ? 'guestRateLimited' : result}`))
    return outcome
  }

  return { submit, createReport, createGuestReport, withdrawReport }
}

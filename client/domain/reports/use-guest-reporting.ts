import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import type { ReportTarget } from './use-submit-content-report.ts'

/** Who may report what: players all that isn't their own, guests posts and comments, visitors nothing. */
export function useGuestReporting() {
  const session = useAuthenticationStore()
  const canReportAsGuest = (type: ReportTarget) => session.isGuest && (type === 'POST' || type === 'COMMENT')

  return {
    canReportAsGuest,
    canReport(type: ReportTarget, authorId?: string | null): boolean {
      if (canReportAsGuest(type)) return true
      return session.isAuthenticated && (!authorId || authorId !== session.currentUser?.userId)
    },
  }
}

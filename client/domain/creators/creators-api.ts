import type { CreatorApplication, CreatorStatus } from '../../../shared/service/creators.ts'
import { ask } from '../../core/service/ask.ts'
import { findResult, logged, readResult } from '../../core/service/quiet.ts'

export type { CreatorApplication, CreatorDashboard, CreatorStatus } from '../../../shared/service/creators.ts'

const DASHBOARD = {
  profileViewsThisTerm: 0,
  profileViewsThisWeek: 0,
  signupsThisTerm: 0,
  signupsThisWeek: 0,
} as const

/** A rejection holds for a while; then it is as if there had been none. */
export const mayApply = ({ state, reapplyAt }: CreatorStatus): boolean =>
  state === 'NOT_APPLIED' || (state === 'REJECTED' && !!reapplyAt && Date.parse(reapplyAt) <= Date.now())

/** What changes something fails with what the service said, after a line in the log. */
export const useCreatorsApi = () => ({
  getMyStatus: () =>
    readResult(ask('GET /api/creators/me', {}, { needs: { state: '' } }), 'Error fetching creator status:'),
  /** Sent again with the same key, because its answer was lost, it counts once. */
  apply: (application: CreatorApplication, requestKey: string) =>
    logged(
      ask('POST /api/creators/applications', { body: application }, { requestKey, needs: { createdAt: '' } }),
      'Error sending creator application:',
    ),
  join: () => logged(ask('POST /api/creators/join', { body: {} }), 'Error joining the creator program:'),
  getMyDashboard: () =>
    findResult(
      ask('GET /api/creators/me/dashboard', {}, { needs: { nothingOr: DASHBOARD } }),
      'Error fetching creator dashboard:',
    ),
})

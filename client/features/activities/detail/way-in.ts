import type { Activity } from '../../../domain/activities/activity.ts'

export interface WayIn {
  readonly isPublic: boolean
  readonly icon: string
  /** Keys of texts under `pages.activities.detail`. */
  readonly action: string
  readonly hint: string
  /** Why there is none. */
  readonly refusal?: string | undefined
}

const isFull = ({ desiredMemberCount, joinedCount }: Activity) =>
  desiredMemberCount > 0 && joinedCount >= desiredMemberCount

function refusalOf(activity: Activity): string | undefined {
  if (activity.viewerStatus === 'REJECTED') return 'declined'
  if (activity.status !== 'OPEN') return 'closed'
  return isFull(activity) && !activity.queueEnabled ? 'full' : undefined
}

const PUBLIC = { action: 'join', hint: 'joinHint', icon: 'tabler-bolt' }
const PUBLIC_QUEUE = { action: 'joinQueue', hint: 'joinQueueHint', icon: 'tabler-clock' }
const PRIVATE = { action: 'apply', hint: 'applyHint', icon: 'tabler-send' }
const PRIVATE_QUEUE = { ...PRIVATE, hint: 'applyFullHint' }

/** How somebody who is not in an activity gets there. */
export function wayInto(activity: Activity, isSignedIn: boolean): WayIn {
  const isPublic = activity.privacy === 'PUBLIC'
  const [free, full] = isPublic ? [PUBLIC, PUBLIC_QUEUE] : [PRIVATE, PRIVATE_QUEUE]
  const way = isFull(activity) ? full : free
  const refusal = refusalOf(activity)
  return {
    ...way,
    isPublic,
    ...(!isSignedIn && { hint: 'signInHint' }),
    ...(refusal && { refusal, icon: refusal === 'closed' ? 'tabler-lock' : 'tabler-info-circle' }),
  }
}

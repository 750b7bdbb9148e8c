import type { Activity } from '../../../domain/activities/activity.ts'

export interface WayIn {
  readonly isPublic: boolean
  readonly icon: string
  /** Keys in the section `pages.activities.detail`. */
  readonly action: string
  readonly hint: string
  /** Why the viewer can't join. */
  readonly refusal?: string | undefined
}

const isFull = ({ desiredMemberCount, joinedCount }: Activity) =>
  desiredMemberCount > 0 && joinedCount >= desiredMemberCount

/** Whether free spots go to players in the queue first. */
const isAwaited = ({ queueEnabled, queuedCount }: Activity) => queueEnabled && queuedCount > 0

const REJECTIONS = { DECLINED: 'declined', REMOVED: 'removed', REPLACED: 'replaced' }

function refusalOf(activity: Activity): string | undefined {
  if (activity.viewerStatus === 'REJECTED') return REJECTIONS[activity.viewerRejection ?? 'DECLINED']
  if (activity.status !== 'OPEN') return 'closed'
  if (activity.hasBegun) return 'begun'
  return isFull(activity) && !activity.queueEnabled ? 'full' : undefined
}

const PUBLIC = { action: 'join', hint: 'joinHint', icon: 'tabler-bolt' }
const PUBLIC_QUEUE = { action: 'joinQueue', hint: 'joinQueueHint', icon: 'tabler-clock' }
const PUBLIC_BEHIND = { ...PUBLIC_QUEUE, hint: 'joinBehindHint' }
const PRIVATE = { action: 'apply', hint: 'applyHint', icon: 'tabler-send' }
const PRIVATE_QUEUE = { ...PRIVATE, hint: 'applyFullHint' }

function wayOf(activity: Activity) {
  if (activity.privacy !== 'PUBLIC') return isFull(activity) ? PRIVATE_QUEUE : PRIVATE
  if (isFull(activity)) return PUBLIC_QUEUE
  return isAwaited(activity) ? PUBLIC_BEHIND : PUBLIC
}

/** How somebody who isn't a member can join: directly, by the queue, or with an application. */
export function wayInto(activity: Activity, isSignedIn: boolean): WayIn {
  const refusal = refusalOf(activity)
  return {
    ...wayOf(activity),
    isPublic: activity.privacy === 'PUBLIC',
    ...(!isSignedIn && { hint: 'signInHint' }),
    ...(refusal && {
      refusal,
      icon: refusal === 'closed' || refusal === 'begun' ? 'tabler-lock' : 'tabler-info-circle',
    }),
  }
}

import { getBridge } from '../../core/build.ts'
import { useAccessibilityStore } from '../../core/screen/accessibility.ts'
import { onReconnected } from '../../core/service/connection.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useAchievementProgressStore } from '../achievements/achievement-progress-store.ts'
import { useConnectionStore } from '../connections/connection-store.ts'
import { useFollowStore } from '../follows/index.ts'
import { textOf, type Metadata } from './metadata.ts'
import { useNotificationStore, type StreamEvent } from './notification-store.ts'

type Listener = (metadata: Metadata, event: StreamEvent) => void

const SAME_EVENT_MS = 5000
const SWEEP_ABOVE = 64

/** Each of these tells of another change, though it says nothing of what has changed. */
const ALWAYS_NEW = new Set(['USER_UPDATED', 'ACTIVITY_ROSTER_CHANGED'])

const listeners = new Map<string, Set<Listener>>()
const quietRules = new Set<(event: StreamEvent) => boolean>()
const lastSeen = new Map<string, number>()

/**
 * Calls a listener for each event of one type, after the notification list has received it. Events during a break of
 * the connection are lost, so `catchUp` is called after it, to read again what they may have changed. `useRead` does
 * that by itself.
 */
export function onStreamEvent(type: string, listener: Listener, catchUp: () => unknown = () => {}): () => void {
  const known = listeners.get(type) ?? new Set()
  listeners.set(type, known.add(listener))
  const stopCatchingUp = onReconnected(catchUp)
  return () => {
    known.delete(listener)
    stopCatchingUp()
  }
}

/** Suppresses the notice for events that a screen shows anyway. */
export function keepQuietAbout(rule: (event: StreamEvent) => boolean): () => void {
  quietRules.add(rule)
  return () => quietRules.delete(rule)
}

/** The service may send the same news twice, as the same words under another id. */
function isRepeated({ type, title, body, metadata = {}, ...event }: StreamEvent & { targetUserId?: string }): boolean {
  const sorted = Object.entries(metadata).toSorted(([a], [b]) => (a < b ? -1 : 1))
  const key = [event.targetUserId, type, title, body, JSON.stringify(sorted)].join('|')
  const now = Date.now()
  const before = lastSeen.get(key)
  if (lastSeen.size > SWEEP_ABOVE) {
    for (const [each, at] of lastSeen) if (now - at >= SAME_EVENT_MS) lastSeen.delete(each)
  }
  lastSeen.set(key, now)
  return before !== undefined && now - before < SAME_EVENT_MS
}

export function announceStreamEvent(event: StreamEvent) {
  if (!ALWAYS_NEW.has(event.type) && isRepeated(event)) return
  const metadata = event.metadata ?? {}
  const suppressToast = [...quietRules].some((rule) => rule(event))
  useNotificationStore().handleSseEvent({ ...event, metadata }, { suppressToast })
  for (const listener of listeners.get(event.type) ?? []) {
    try {
      listener(metadata, event)
    } catch (error) {
      console.warn(`A listener of "${event.type}" events failed:`, error)
    }
  }
}

const refreshFollow =
  (name: string): Listener =>
  (metadata) => {
    const userId = textOf(metadata, name)
    if (userId) useFollowStore().refresh(userId)
  }

onStreamEvent(
  'CONNECTION_REQUEST',
  (_metadata, { dismissedAt }) => {
    useConnectionStore().incrementPendingCount()
    // A request that is repeated within a day is listed anew, without a notice.
    if (dismissedAt) void useNotificationStore().fetchFirstPage()
  },
  () => useAuthenticationStore().isAuthenticated && useConnectionStore().fetchPendingIncomingCount(),
)
onStreamEvent('CONNECTION_ACCEPTED', refreshFollow('actorUserId'), () => useFollowStore().refreshAll())
onStreamEvent('NEW_FOLLOWER', refreshFollow('actorUserId'))
onStreamEvent('CONNECTION_REMOVED', refreshFollow('otherUserId'))
onStreamEvent('CONNECTION_REMOVED', () => void useNotificationStore().fetchFirstPage())
onStreamEvent('CONNECTION_REQUEST_CANCELED', (metadata, event) => {
  if (metadata['reason'] === 'denied') return refreshFollow('otherUserId')(metadata, event)
  useConnectionStore().decrementPendingCount()
  const requestId = textOf(metadata, 'requestId')
  if (requestId) useNotificationStore().removeByRequestId(requestId)
})
onStreamEvent('NOTIFICATION_REMOVED', (metadata) =>
  useNotificationStore().removeById(textOf(metadata, 'notificationId') ?? ''),
)

/** Stays silent while it would be heard in the next clip. */
async function playAchievementSound() {
  const recordedGame = await getBridge()
    ?.getArmedGame()
    .catch(() => null)
  // A browser may refuse to play before the first click.
  if (!recordedGame?.hasSound) await new Audio('/pling.mp3').play().catch(() => {})
}

const refreshAchievements = () => void useAchievementProgressStore().refresh()
onStreamEvent(
  'ACHIEVEMENT',
  () => {
    refreshAchievements()
    if (useAccessibilityStore().achievementSound) void playAchievementSound()
  },
  refreshAchievements,
)

function downloadSharedClips() {
  if (!useAuthenticationStore().currentUser?.autoDownloadSharedDesktop) return
  getBridge()
    ?.media.downloadSharedClips(true)
    .catch(() => {})
}
onStreamEvent('CLIP_SHARED', downloadSharedClips, downloadSharedClips)

const refreshPlayer = () => void useAuthenticationStore().refreshCurrentUser()
onStreamEvent('USER_UPDATED', refreshPlayer, refreshPlayer)

/*
 * Holds the player's notifications, unread count and preferences, fed by pages from the service
 * and by events from the stream. The player's changes show at once where possible and are repeated
 * on a page that was loading meanwhile. Two counters guard against late answers: `generation` for
 * the list and `epoch` for the session. Failed requests are logged by `quietly` and don't reach
 * the caller as errors. Signing out clears the store.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { channelsOfKinds, reaches, type NotificationChannel } from '../../../shared/notification-channels.ts'
import { failureText } from '../../core/service/http.ts'
import { createQueue } from '../../../shared/turns.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'
import type { Person } from '../people/person.ts'
import { textOf, type Metadata } from './metadata.ts'
import {
  useNotificationsApi,
  type AppNotification,
  type NotificationPage,
  type NotificationPreferences,
  type NotificationPreferenceUpdate,
} from './notification-api.ts'

/** One event of the stream; whatever is missing gets a sound value here. */
export type StreamEvent = { type: string } & Partial<Omit<AppNotification, 'type'>>

/**
 * Needs both the id and the name; with one of them missing there is no actor, while a missing
 * picture is fine.
 */
function actorOf(metadata: Metadata): Person | null {
  const userId = textOf(metadata, 'actorUserId')
  const displayName = textOf(metadata, 'actorDisplayName')
  if (!userId || !displayName) return null
  return { userId, displayName, profilePictureLink: textOf(metadata, 'actorAvatarUrl') ?? null }
}

function notificationOf({ type, metadata = {}, ...event }: StreamEvent): AppNotification {
  // An event without an id, or with an empty one, gets a random id. Repeats of such an event can't
  // be recognised, since each gets another.
  return {
    id: event.id || crypto.randomUUID(),
    type,
    title: event.title ?? '',
    body: event.body ?? '',
    metadata,
    actor: actorOf(metadata),
    readAt: event.readAt ?? null,
    dismissedAt: event.dismissedAt ?? null,
    createdAt: event.createdAt ?? new Date().toISOString(),
    groupingKey: event.groupingKey ?? null,
  }
}

const warn = (operation: string, error: unknown) =>
  console.warn(`notification-store: ${operation} failed`, failureText(error))

/** Nothing of how notices look is needed before the first one. */
const announce = (notification: AppNotification) =>
  quietly('announce', async () => (await import('./announce.ts')).announce(notification))

/** True when it worked; a failure is only logged. */
async function quietly(operation: string, call: () => Promise<unknown>): Promise<boolean> {
  try {
    // Awaited inside the try, so that a rejected promise is caught as well as a direct throw.
    await call()
    return true
  } catch (error) {
    warn(operation, error)
    return false
  }
}

export const useNotificationStore = defineStore('notification', () => {
  const api = useNotificationsApi()
  const items = ref<AppNotification[]>([])
  const unreadCount = ref(0)
  const nextCursor = ref<string | null>(null)
  const hasMore = ref(false)
  const loading = ref(false)
  /** The last page that was asked for did not come. */
  const failed = ref(false)
  const filter = ref('ALL')
  const preferences = ref<NotificationPreferences | null>(null)
  /** Grows with every sign-out, so that answers for the last player can be dropped. */
  let epoch = 0
  /** Grows with each load of the first page and each reset, so that older answers can be dropped. */
  let generation = 0
  /** Notifications that arrived by the stream while the first page was loading, which may not contain them. */
  let arrived: AppNotification[] = []
  /** Changes that the player made while a page was loading. They are applied again to that page. */
  let changes: (() => void)[] = []

  // The function given may run twice, now and on the loaded page, so it must look its items up
  // afresh each time and not hold on to them.
  function change(apply: () => void) {
    apply()
    if (loading.value) changes.push(apply)
  }

  async function load(operation: string, cursor: string | undefined, take: (page: NotificationPage) => void) {
    const current = ++generation
    loading.value = true
    failed.value = false
    const hasCome = await quietly(operation, async () => {
      const page = await api.getFeed({ cursor, filter: filter.value })
      // A newer load, a clearing or a sign-out has happened since, so this page is dropped whole.
      if (current !== generation) return
      nextCursor.value = page.nextCursor
      hasMore.value = page.hasMore
      unreadCount.value = page.unreadCount
      // Comes after the page's count is set, because the first page adds to that count, and before
      // the changes, which act on the new items.
      take(page)
      for (const apply of changes) apply()
    })
    // Checked again because a failed call also gets here. An outdated load must not end the
    // loading state of a newer one or throw away its changes.
    if (current !== generation) return
    changes = []
    loading.value = false
    failed.value = !hasCome
  }

  async function fetchFirstPage() {
    arrived = []
    await load('fetchFirstPage', undefined, (page) => {
      const known = new Set(page.items.map(({ id }) => id))
      // The list is sorted by time. So those older than the first one that the page knows are already in the service's
      // count.
      const firstKnown = arrived.findIndex(({ id }) => known.has(id))
      // Newest stand first. If c, b and a arrived and the page has b, only c is missing: a is
      // older than b and was counted by the service.
      const missing = firstKnown < 0 ? arrived : arrived.slice(0, firstKnown)
      items.value = [...missing, ...page.items]
      unreadCount.value += missing.filter(({ readAt }) => !readAt).length
    })
  }

  async function fetchNextPage() {
    // Also keeps a second call from starting while a page is loading.
    if (!hasMore.value || loading.value || !nextCursor.value) return
    await load('fetchNextPage', nextCursor.value, (page) => {
      // Taken when the page is in, not when it was asked for, so that events from the meantime are
      // known too.
      const known = new Set(items.value.map(({ id }) => id))
      items.value.push(...page.items.filter(({ id }) => !known.has(id)))
    })
  }

  function empty() {
    items.value = []
    nextCursor.value = null
    hasMore.value = false
  }

  async function setFilter(next: string) {
    if (next === filter.value) return
    filter.value = next
    // Clears the old filter's rows at once; the load that follows makes any answer still due for
    // them outdated.
    empty()
    await fetchFirstPage()
  }

  const lowerUnread = (count = 1) => {
    // Stops at zero: lowering 1 by 2 gives 0.
    unreadCount.value = Math.max(0, unreadCount.value - count)
  }

  async function markRead(id: string) {
    change(() => {
      const item = items.value.find((each) => each.id === id)
      // An item that is read already must not lower the count again.
      if (!item || item.readAt) return
      item.readAt = new Date().toISOString()
      lowerUnread()
    })
    await quietly('markRead', () => api.markRead(id))
  }

  async function markAllRead() {
    const now = new Date().toISOString()
    // Remembers what had arrived at the moment of the click. On the repeat, whatever has arrived
    // since is left unread and makes up the count.
    const seen = new Set(arrived.map(({ id }) => id))
    change(() => {
      const unseen = new Set(arrived.map(({ id }) => id).filter((id) => !seen.has(id)))
      // Keeps the time of an item that was read earlier.
      for (const item of items.value) if (!unseen.has(item.id)) item.readAt ??= now
      unreadCount.value = unseen.size
    })
    await quietly('markAllRead', api.markAllRead)
  }

  const remove = (isGone: (item: AppNotification) => boolean) =>
    change(() => {
      // Has to count before the next line removes the items; read ones don't affect the number.
      lowerUnread(items.value.filter((item) => isGone(item) && !item.readAt).length)
      items.value = items.value.filter((item) => !isGone(item))
    })

  async function dismiss(id: string) {
    remove((item) => item.id === id)
    await quietly('dismiss', () => api.dismiss(id))
  }

  async function clearAll(): Promise<boolean> {
    // Unlike a single dismissal, this waits for the service, and the list stays as it is on
    // failure.
    if (!(await quietly('clearAll', api.clearAll))) return false
    // Makes a page still on its way outdated. That load then won't reset the loading state, so it
    // is done here.
    generation++
    changes = []
    loading.value = false
    empty()
    unreadCount.value = 0
    return true
  }

  // Reads and updates of the preferences share this queue.
  const inTurn = createQueue()
  /** Answers whether it worked. */
  function keepPreferences(
    operation: string,
    update?: (stored: NotificationPreferences) => Promise<NotificationPreferences>,
  ) {
    // Noted before waiting for a turn, so that a task still queued at sign-out fails instead of
    // running for the next player.
    const session = epoch
    async function keep(call: () => Promise<NotificationPreferences>) {
      if (session !== epoch) throw new Error('Whoever asked has signed out')
      const answer = await call()
      // After a sign-out during the call, the answer is not stored, and an update that would
      // follow is stopped by the check above.
      if (session === epoch) preferences.value = answer
      return answer
    }
    return quietly(operation, () =>
      inTurn(async () => {
        // Each update starts from a fresh read, so it is built on what the service holds now.
        const stored = await keep(api.getPreferences)
        if (update) await keep(() => update(stored))
      }),
    )
  }

  function isPreferenceEnabled(type: string, channel: NotificationChannel): boolean {
    // Enabled unless a row says otherwise, also before the preferences are loaded. The channel
    // 'inApp' reads the field 'inAppEnabled'.
    return preferences.value?.rows.find((row) => row.type === type)?.[`${channel}Enabled`] ?? true
  }

  /** Takes in what the stream brought, and shows a notice where the player wants one. */
  function handleSseEvent(event: StreamEvent, { suppressToast = false } = {}) {
    try {
      if (!Object.hasOwn(channelsOfKinds, event.type)) {
        return console.warn('notification-store: handleSseEvent received unknown type', event.type)
      }
      if (!reaches(event.type, 'inApp') || event.dismissedAt) return
      const notification = notificationOf(event)
      // Stands before the count goes up, so a repeat of a listed notification changes nothing.
      if (items.value.some(({ id }) => id === notification.id)) return
      // With another filter the list is left alone, as the event may not belong in it; the count
      // still rises.
      if (filter.value === 'ALL') {
        items.value.unshift(notification)
        // The same object goes into both lists, so marking it as read in one shows in the other
        // when the page is merged.
        if (loading.value) arrived.unshift(notification)
      }
      unreadCount.value++
      if (!suppressToast && isPreferenceEnabled(event.type, 'inApp')) void announce(notification)
    } catch (error) {
      warn('handleSseEvent', error)
    }
  }

  function clearStore() {
    // Both counters go up: one drops pages on their way, the other drops preference answers of the
    // player who left.
    generation++
    epoch++
    changes = []
    empty()
    unreadCount.value = 0
    loading.value = false
    failed.value = false
    filter.value = 'ALL'
    preferences.value = null
  }
  onSessionEnd('notifications', clearStore)

  return {
    items,
    unreadCount,
    nextCursor,
    hasMore,
    loading,
    failed,
    filter,
    preferences,
    unreadItems: computed(() => items.value.filter(({ readAt }) => !readAt)),
    byType: (type: string) => items.value.filter((item) => item.type === type),
    fetchFirstPage,
    fetchNextPage,
    setFilter,
    markRead,
    markAllRead,
    dismiss,
    clearAll,
    fetchPreferences: () => keepPreferences('fetchPreferences'),
    /** `build` gets what the service has stored by now: another machine may have changed it. */
    updatePreferences: (build: (stored: NotificationPreferences) => readonly NotificationPreferenceUpdate[]) =>
      keepPreferences('updatePreferences', (stored) => api.updatePreferences(build(stored))),
    isPreferenceEnabled,
    handleSseEvent,
    /** The service has taken it back. */
    removeById: (id: string) => remove((item) => item.id === id),
    // For a withdrawn request, which is known here by the request's id in the metadata and not by
    // the notification's own id.
    removeByRequestId: (requestId: string) =>
      remove((item) => item.type === 'CONNECTION_REQUEST' && item.metadata['requestId'] === requestId),
    clearStore,
  }
})

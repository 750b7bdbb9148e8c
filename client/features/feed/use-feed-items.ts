import { until, useTimeoutFn } from '@vueuse/core'
import { computed, nextTick, ref, shallowRef } from 'vue'
import { captureEvent } from '../../core/analytics/analytics.ts'
import type { Snapshot } from '../../core/navigation/page-return.ts'
import { onReconnected } from '../../core/service/connection.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import type { Post } from '../../domain/posts/post.ts'
import { appTranslate } from '../../i18n/index.ts'
import { type FeedPage, type FeedTab, useFeedApi } from './feed-api.ts'
import type { ListedItem } from './feed-item.ts'
import { feedItemUserIds, normaliseFeedItems, withoutItems } from './feed-rules.ts'

const COOLDOWN_MS = 3000
const MOST_AUTO_FILLS = 2

interface Collaborators {
  tab(): FeedTab
  isBlocked(userId: string): boolean
  /** Whether the end of the list is visible or nearly so. */
  isEndNear(): boolean
  /** Tells the service what the player has seen, before it chooses the next items. */
  flushImpressions(): Promise<void>
  /** Called when the list was replaced by a new one. */
  onReplaced(): void
  /** Continues with a list that was kept. */
  kept?: KeptFeed | undefined
}

/** The feed's state when the player left it. */
export interface KeptFeed {
  readonly items: readonly ListedItem[]
  readonly cursor: string | undefined
  readonly railState: FeedPage['railState'] | undefined
}

/** The feed's list. It loads more pages while the player scrolls, and starts from the top after a refresh. */
export function useFeedItems({ tab, isBlocked, isEndNear, flushImpressions, onReplaced, kept }: Collaborators) {
  const api = useFeedApi()
  const session = useAuthenticationStore()
  const toast = useKestovaToast()

  const items = shallowRef<readonly ListedItem[]>(kept?.items ?? [])
  const cursor = ref(kept?.cursor)
  const railState = ref(kept?.railState)
  const isLoading = ref(false)
  const hasLoaded = ref(kept !== undefined)
  const isRefreshing = ref(false)
  const failure = ref<'load' | 'refresh'>()
  const cooldown = useTimeoutFn(() => {}, COOLDOWN_MS, { immediate: false })
  let autoFills = 0
  /** Increases with each new list, so that answers for earlier ones can be ignored. */
  let generation = 0
  /** Changes that the player made during a refresh. They are applied again to its answer. */
  let changes: (() => void)[] = []

  const fetchPage = ({ from, refresh = false }: { from?: string | undefined; refresh?: boolean }) =>
    session.isGuest ? api.getGuestFeed(from) : api.getFeed({ tab: tab(), cursor: from, refresh })

  const isWithBlocked = (item: ListedItem) => feedItemUserIds(item).some(isBlocked)
  function change(make: () => void) {
    make()
    if (isRefreshing.value) changes.push(make)
  }
  const remove = (isGone: (item: ListedItem) => boolean) =>
    change(() => (items.value = withoutItems(items.value, isGone)))

  function append(page: FeedPage, listed: readonly ListedItem[]) {
    // The player's new post may have been added at the top while the page that has it, too, was on its way.
    const isAtTop = ({ post }: FeedPage['items'][number]) =>
      listed.some((own) => own.reasonCode === 'OWN_POST' && own.post?.postId === post?.postId)
    const [first, ...others] = normaliseFeedItems(
      page.items.filter((item) => !isAtTop(item)),
      listed,
    )
    const added = first ? [page.restarted ? { ...first, isRestart: true } : first, ...others] : []
    items.value = withoutItems([...listed, ...added], isWithBlocked)
    cursor.value = page.nextCursor ?? undefined
    railState.value = page.railState
    failure.value = undefined
  }

  async function fillWindow() {
    await nextTick()
    if (isLoading.value || failure.value || !cursor.value || autoFills >= MOST_AUTO_FILLS || !isEndNear()) return
    autoFills += 1
    await loadNextPage()
  }

  const isAtEnd = () => hasLoaded.value && !cursor.value && !(failure.value && items.value.length === 0)

  async function loadNextPage(): Promise<void> {
    if (isLoading.value || isRefreshing.value || isAtEnd()) return
    isLoading.value = true
    failure.value = undefined
    const asked = generation
    const answer = await fetchPage({ from: cursor.value })
    if (asked !== generation) return
    if (answer.status === 'ok') {
      if (session.isGuest && answer.data.restarted) {
        captureEvent('guest_feed_end_reached', { posts_seen: items.value.length })
      }
      append(answer.data, items.value)
    } else failure.value = 'load'
    isLoading.value = false
    hasLoaded.value = true
    await fillWindow()
  }

  function takeRefreshed(page: FeedPage) {
    if (page.items.length === 0 && items.value.length > 0) {
      if (page.railState === 'DEGRADED') toast.showError(appTranslate('feed.refreshFailed'))
      failure.value = undefined
      return
    }
    append(page, [])
    for (const make of changes) make()
    onReplaced()
  }

  async function refreshFeed() {
    if (isRefreshing.value || cooldown.isPending.value) return
    isRefreshing.value = true
    changes = []
    const asked = generation
    await until(isLoading).toBe(false)
    await flushImpressions()
    const answer = asked === generation ? await fetchPage({ refresh: true }) : undefined
    if (!answer || asked !== generation) return
    isRefreshing.value = false
    if (answer.status !== 'ok') {
      failure.value = 'refresh'
      toast.showError(appTranslate('feed.refreshFailed'))
      return
    }
    takeRefreshed(answer.data)
    hasLoaded.value = true
    cooldown.start()
    autoFills = 0
    await fillWindow()
  }

  // A failed refresh waits for the player, who may be reading the list that it would replace.
  onReconnected(() => failure.value === 'load' && loadNextPage())

  function reset() {
    generation += 1
    items.value = []
    cursor.value = undefined
    railState.value = undefined
    failure.value = undefined
    isLoading.value = false
    isRefreshing.value = false
    hasLoaded.value = false
    autoFills = 0
  }

  return {
    items,
    railState,
    isLoading,
    hasLoaded,
    isRefreshing,
    failure,
    isCoolingDown: cooldown.isPending,
    isEmpty: computed(() => items.value.length === 0),
    loadNextPage,
    /** Loads more if the list ends within reach of the window. */
    fillWindow,
    refreshFeed,
    /** Repeats what has failed: the refresh, or loading the next page. */
    retry: () => {
      const isWhole = failure.value === 'refresh' || (!cursor.value && items.value.length > 0)
      return isWhole ? refreshFeed() : loadNextPage()
    },
    endCooldown: cooldown.stop,
    /** The state to continue from later; undefined if the list is empty. */
    keep: (): KeptFeed | undefined =>
      items.value.length > 0 ? { items: items.value, cursor: cursor.value, railState: railState.value } : undefined,
    reset,
    remove,
    dropBlocked: () => remove(isWithBlocked),
    /** Applies what the player did to people and posts while the feed was closed. */
    makeUpFor({ removed, changed }: Pick<Snapshot, 'removed' | 'changed'>) {
      remove((item) => isWithBlocked(item) || removed?.has(item.post?.postId ?? '') === true)
      for (const { post } of items.value) if (post) Object.assign(post, changed?.get(post.postId))
    },
    /** Adds the player's new post at the top, if it isn't there yet. */
    addOwnPost: (post: Post) =>
      change(() => {
        if (items.value.some((item) => item.post?.postId === post.postId)) return
        const { postId: itemId, author } = post
        const item = { itemType: 'CONNECTION_POST', itemId, authorId: author.userId, reasonCode: 'OWN_POST', post }
        items.value = [...normaliseFeedItems([item], items.value), ...items.value]
      }),
    /** For an error that occurs before any request can be sent. */
    fail() {
      failure.value = 'load'
      hasLoaded.value = true
    },
  }
}
export type FeedItems = ReturnType<typeof useFeedItems>

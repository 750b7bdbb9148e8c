import { until, useMediaQuery, useTimeoutFn } from '@vueuse/core'
import { computed, nextTick, onMounted, onScopeDispose, ref, watch } from 'vue'
import { onBeforeRouteLeave, useRoute, useRouter } from 'vue-router'
import { PHONE_LAYOUT_WIDTH, useIsMobile } from '../../core/screen/breakpoints.ts'
import { rowHeights } from '../../core/navigation/page-return.ts'
import { useIntersectionSentinel } from '../../core/screen/intersection-sentinel.ts'
import { scrollMotion } from '../../core/screen/motion.ts'
import { usePullToRefresh } from '../../core/screen/pull-to-refresh.ts'
import { unlessNull } from '../../core/service/quiet.ts'
import { useRead } from '../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useAchievementProgressStore } from '../../domain/achievements/achievement-progress-store.ts'
import { useBlockStore } from '../../domain/blocks/block-store.ts'
import { useFollowToggle } from '../../domain/follows/index.ts'
import { merchShop } from '../../domain/merch/merch-shop.ts'
import { usePostList } from '../../domain/posts/list/use-post-list.ts'
import { useOutbox } from '../../domain/posts/outbox.ts'
import { usePostFlowStore } from '../../domain/posts/post-flow.ts'
import type { Post } from '../../domain/posts/post.ts'
import { useAdPlaces } from '../../shell/ads/ad-places.ts'
import { useMerchVisibility } from './bands/merch-visibility.ts'
import { type FeedTab, useFeedApi } from './feed-api.ts'
import type { ListedItem } from './feed-item.ts'
import { feedReturn } from './feed-return.ts'
import { useFeedActions } from './use-feed-actions.ts'
import { useFeedImpressions } from './use-feed-impressions.ts'
import { useFeedItems } from './use-feed-items.ts'
import { useFeedOverlays } from './use-feed-overlays.ts'

const REACH_PX = 400
const WIDE_PX = 1024
/** With ads beside it, the feed needs more width for its side panel. */
const WIDE_BESIDE_ADS_PX = 1380
const SAVED_BANNER_MS = 6000

/** The feed's tab, which is also in the address: "?tab=following". */
function useFeedTab() {
  const route = useRoute()
  const router = useRouter()
  return computed<FeedTab>({
    get: () => (route.query['tab'] === 'following' ? 'FOLLOWING' : 'FOR_YOU'),
    set(tab) {
      const { tab: _, ...query } = route.query
      void router.replace({ query: tab === 'FOLLOWING' ? { ...query, tab: 'following' } : query })
    },
  })
}

/** Where the feed shows the shop, or the notice that it was hidden. */
function useMerchSlots(tab: () => FeedTab) {
  const { hidden, hiddenSlot, hide, undo, dropNotice } = useMerchVisibility()
  const place = computed(() => {
    if (tab() !== 'FOR_YOU' || !merchShop.url) return undefined
    return hidden.value ? { hiddenAt: hiddenSlot.value } : ('everywhere' as const)
  })
  return { place, hide, undo, dropNotice }
}

/** Loads the feed again after the player has chosen its topics, and confirms that for a moment. */
function useFeedRebuild(feed: ReturnType<typeof useFeedItems>) {
  /** How many topics the player has chosen; undefined when the confirmation isn't shown. */
  const savedCount = ref<number>()
  const banner = useTimeoutFn(() => (savedCount.value = undefined), SAVED_BANNER_MS, { immediate: false })
  const isRebuilding = ref(false)

  async function onPreferencesSaved(count: number) {
    savedCount.value = count
    banner.start()
    isRebuilding.value = true
    await until(feed.isRefreshing).toBe(false)
    feed.endCooldown()
    await feed.refreshFeed()
    isRebuilding.value = false
    if (feed.failure.value) savedCount.value = undefined
  }

  return { savedCount, isRebuilding, onPreferencesSaved }
}

const authorOf = ({ review, post }: ListedItem) => review?.rating.user.userId ?? post?.author.userId ?? []

/** Connects the parts of the feed's page. Each part has its own file, and only knows what it is given here. */
export function useFeedPage() {
  const session = useAuthenticationStore()
  const blocks = useBlockStore()
  const postFlow = usePostFlowStore()
  const outbox = useOutbox()
  const progress = useAchievementProgressStore()
  const api = useFeedApi()

  const isPhone = useIsMobile(PHONE_LAYOUT_WIDTH)
  const { hasRail } = useAdPlaces()
  const isWide = useMediaQuery(() => `(min-width: ${hasRail.value ? WIDE_BESIDE_ADS_PX : WIDE_PX}px)`)
  const tab = useFeedTab()
  const column = ref<HTMLElement | null>(null)
  const isFarDown = ref(false)
  const top = useIntersectionSentinel('100% 0px 0px 0px', (isInReach) => (isFarDown.value = !isInReach))
  let isListDrawn = false
  /** The list's code may come after its first page. Until then, the end of the page isn't the end of the list. */
  const isListShown = () => isListDrawn || feed.isEmpty.value
  const isEndNear = () =>
    isListShown() && (end.target.value?.getBoundingClientRect().top ?? Infinity) - window.innerHeight <= REACH_PX
  const end = useIntersectionSentinel(`${REACH_PX}px`, (isInReach) => {
    // `isEndNear` could contradict the observer, because `innerHeight` is rounded, and the observer only tells once.
    // After a failure, the player decides when to try again. Otherwise, a short page would repeat the request without
    // end.
    if (isInReach && isListShown() && !feed.failure.value) void feed.loadNextPage()
  })

  const kept = feedReturn.take(session.currentUser?.userId, tab.value)
  const merch = useMerchSlots(() => tab.value)
  const impressions = useFeedImpressions()
  const feed = useFeedItems({
    tab: () => tab.value,
    isBlocked: blocks.isBlocked,
    isEndNear,
    flushImpressions: impressions.flushImpressions,
    onReplaced() {
      forgetNotices()
      backToTop()
    },
    kept: kept?.list,
  })
  if (kept) feed.makeUpFor(kept)
  const posts = usePostList({
    posts: () => feed.items.value.flatMap(({ post }) => post ?? []),
    remove: (postId) => feed.remove(({ post }) => post?.postId === postId),
  })
  const overlays = useFeedOverlays({ items: () => feed.items.value, posts })
  const actions = useFeedActions({ feed, posts, overlays })
  const pull = usePullToRefresh(feed.refreshFeed)

  const starter = useRead(() => unlessNull(api.getStarterFeed()), { isLazy: true })
  const creators = computed(() => (starter.data?.creators ?? []).filter(({ user }) => !blocks.isBlocked(user.userId)))
  const follows = useFollowToggle(() =>
    [...feed.items.value.flatMap(authorOf), ...creators.value.map(({ user }) => user.userId)].filter(
      (userId) => userId !== session.currentUser?.userId,
    ),
  )

  function forgetNotices() {
    posts.clearNotices()
    merch.dropNotice()
  }

  function backToTop() {
    top.target.value?.scrollIntoView({ behavior: scrollMotion() })
    column.value?.focus({ preventScroll: true })
  }

  function startOver() {
    feedReturn.clear()
    forgetNotices()
    feed.reset()
    return feed.loadNextPage()
  }

  async function start({ goesOn = false } = {}) {
    top.start()
    end.start()
    await Promise.all([goesOn || startOver(), starter.load()])
  }

  /** Shows the player's new posts, except for those that were there before. */
  function addOwnPosts(known: readonly Post[]) {
    for (const post of outbox.posted.toReversed()) if (!known.includes(post)) feed.addOwnPost(post)
  }

  async function goOn({ ownPosts }: NonNullable<typeof kept>) {
    await start({ goesOn: true })
    // Added after the scroll position was restored, so that the browser keeps the visible part in place.
    addOwnPosts(ownPosts)
  }

  let startedAsGuest = false
  onMounted(async () => {
    await session.initializeAuth()
    startedAsGuest = session.isGuest
    if (kept) await goOn(kept)
    else if (session.isGuest || session.isAuthenticated) await start()
    else feed.fail()
  })
  onBeforeRouteLeave((next) => {
    const list = feed.keep()
    if (!list) return
    const snapshot = {
      userId: session.currentUser?.userId,
      view: tab.value,
      list,
      heights: rowHeights(),
      ownPosts: outbox.posted,
      removed: new Set(list.items.flatMap(({ post }) => (post && posts.noticeOf(post.postId) ? post.postId : []))),
    }
    feedReturn.stash(snapshot, next)
  })
  watch(
    () => session.isGuest,
    async (isGuest) => {
      if (isGuest || !startedAsGuest) return
      startedAsGuest = false
      await until(
        () => Boolean(session.currentUser) || session.requiresUserCreation || session.hasProfileCheckFailed,
      ).toBe(true)
      if (!session.requiresUserCreation && !session.requiresOnboardingCompletion) await start()
    },
  )
  watch(tab, async () => {
    if (session.isGuest) return
    top.target.value?.scrollIntoView()
    await startOver()
  })

  onScopeDispose(postFlow.attachFeed())
  watch(
    () => outbox.posted,
    (_, known) => session.isGuest || addOwnPosts(known),
  )
  watch(() => blocks.blockedIds, feed.dropBlocked)

  const isSettled = computed(() => session.isAuthenticated && !session.requiresOnboardingCompletion)
  watch(
    () => (isSettled.value ? session.currentUser?.userId : undefined),
    (userId) => {
      const isDone = userId === progress.loadedFor && progress.phase === 'done'
      if (userId && (isWide.value || !isDone)) void progress.load(userId)
    },
    { immediate: true },
  )

  /** Following a creator from an empty feed loads the feed again, as it has content then. */
  async function followFromEmptyFeed(userId: string) {
    await follows.follow(userId)
    await nextTick()
    const isFollowing = ['FOLLOWING', 'CONNECTED'].includes(follows.stateOf(userId))
    if (isFollowing && tab.value === 'FOLLOWING') await startOver()
  }

  function onListDrawn() {
    isListDrawn = true
    void feed.fillWindow()
  }

  return {
    session,
    isPhone,
    isWide,
    isSettled,
    tab,
    column,
    top: top.target,
    end: end.target,
    isFarDown,
    rowHeights: kept?.heights,
    pull,
    feed,
    posts,
    overlays,
    actions,
    impressions,
    merch,
    starter,
    creators,
    follows,
    followFromEmptyFeed,
    backToTop,
    onListDrawn,
    pending: computed(() => (session.isGuest ? [] : postFlow.pending)),
    ...useFeedRebuild(feed),
  }
}
export type FeedPage = ReturnType<typeof useFeedPage>

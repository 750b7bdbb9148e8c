/*
 * Keeps the explore page's view, list and search result in step with the address. A choice only
 * replaces the address; the change of `viewKey` then runs `load`, which empties the list, resets
 * the search and starts either the general search or the paged list, whose pages come from `read`.
 * Both share the search answer, because the first page of games is taken from it. On leaving, the
 * guard stashes the list, the answer and the removed posts, and the next set-up takes them back
 * before anything is loaded.
 */
import { computed, reactive, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { onBeforeRouteLeave, useRoute, useRouter } from 'vue-router'
import { exploreReturn, noteLike } from '../../core/navigation/explore-return.ts'
import { onReconnected } from '../../core/service/connection.ts'
import type { Page, ReadResult } from '../../core/service/page.ts'
import { createPagedList, type KeptList } from '../../core/service/paged-list.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { useBlockStore } from '../../domain/blocks/block-store.ts'
import { ownPlaylistChanged } from '../../domain/playlists/own-playlist-changes.ts'
import { onPostDeleted, usePostsApi } from '../../domain/posts/posts-api.ts'
import { ownReviewChanged } from '../../domain/reviews/own-review-changes.ts'
import { searchGames } from '../../domain/search/global-search.ts'
import type { Bento } from './bento.ts'
import { type ExploreItem, type ExploreItems, itemId, ownerId, readItems } from './explore-items.ts'
import {
  exploreRoute,
  type ExploreState,
  type ExploreTab,
  isBrowseTab,
  parseExploreQuery,
  switchExploreTab,
  toExploreQuery,
} from './explore-query.ts'
import { type SearchAnswer, useSearchResult } from './use-search-result.ts'

const PAGE_SIZE = 24

export type Explore = ReturnType<typeof useExplore>

/**
 * Everything that the page shows. The view comes from the address, and the list is restored when the player returns.
 */
export function useExplore() {
  const { t } = useI18n()
  const route = useRoute()
  const router = useRouter()
  const session = useAuthenticationStore()
  const blocks = useBlockStore()
  const toast = useKestovaToast()
  const { hidePost } = usePostsApi()

  /** While the player leaves the page, the address is already that of the next one, so the last view stays. */
  const view = computed<ExploreState>((before) =>
    before && route.name !== 'explore' ? before : parseExploreQuery(route.query),
  )
  // A string, so that a new `view` object with the same choices doesn't trigger the watcher and
  // load again.
  const viewKey = computed(() => JSON.stringify(toExploreQuery(view.value)))
  const userId = () => session.currentUser?.userId
  const needsSignIn = computed(() => view.value.scope === 'CONNECTIONS' && !session.isAuthenticated)

  // Must come before the first `load`, which clears the stash. The removed ids, layout, search and
  // list below all start from it.
  const kept = exploreReturn.take(userId(), viewKey.value)
  const removedIds = reactive(new Set(kept?.removed))
  const layout = shallowRef(kept?.layout as Bento | undefined)
  const search = useSearchResult((postId) => removedIds.has(postId), kept?.search as SearchAnswer | undefined)
  const list = createPagedList<ExploreItem>({
    read,
    idOf: itemId,
    size: PAGE_SIZE,
    kept: kept?.list as KeptList<ExploreItem> | undefined,
  })

  /** First the games from the general search, then all others in the catalogue, page by page. */
  async function readGames(text: string, number: number): Promise<ReadResult<Page<ExploreItem>>> {
    // `load` returns true at once if the answer for this text is already held, so the same text
    // isn't searched twice. It returns false after a failure, but also when a newer search took
    // over.
    if (number === 0 && !(await search.load(text))) return { status: 'error' }
    try {
      // Page 0 is the general search, so page 1 of the list is page 0 of the catalogue. If page 3
      // has games, the total becomes 5 and page 4 can follow; if it is empty, the total is 4 and
      // page 3 was the last. Page 0 gives 2 even without games, so the catalogue is still asked.
      const games =
        number === 0 ? (search.answer.value?.result.games ?? []) : await searchGames(text, number - 1, PAGE_SIZE)
      // The catalogue doesn't tell the number of games, so the list ends with an empty page.
      const totalPages = number === 0 || games.length > 0 ? number + 2 : number + 1
      return { status: 'ok', data: { content: games, page: { number, totalPages } } }
    } catch {
      return { status: 'error' }
    }
  }

  async function read(page: number, size: number): Promise<ReadResult<Page<ExploreItem>>> {
    const { tab, scope, ...wish } = view.value
    if (!isBrowseTab(tab)) return readGames(wish.search, page)
    const answer = await readItems(tab, { ...wish, page, size, scope: tab === 'posts' ? null : scope })
    if (answer.status !== 'ok') return answer
    // Filtered after the request, while the page data stays as received, so a page can hold fewer
    // items than `size`, or none.
    const content = answer.data.content.filter((item) => !blocks.isBlocked(ownerId(item)))
    return { status: 'ok', data: { ...answer.data, content } }
  }

  async function load() {
    exploreReturn.clear()
    list.reset()
    search.reset()
    if (needsSignIn.value) return
    if (view.value.tab === 'top') await search.load(view.value.search)
    else await list.reload()
  }
  watch(viewKey, load)
  function loadAnew() {
    // Without `forgets`, `load` would find the answer for the same text and keep showing the old
    // result.
    search.reset({ forgets: true })
    void load()
  }
  watch(userId, loadAnew)
  onReconnected(() => view.value.tab === 'top' && search.state.value === 'error' && load())
  // Their editors can also open over this page.
  const loadAnewOn = (tab: ExploreTab) => () => {
    if (view.value.tab === tab || view.value.tab === 'top') loadAnew()
  }
  ownPlaylistChanged.on(loadAnewOn('playlists'))
  ownReviewChanged.on(loadAnewOn('reviews'))
  if (!kept) void load()

  function dropBlocked() {
    const blocked = list.items.filter((item) => blocks.isBlocked(ownerId(item)))
    for (const item of blocked) list.remove(itemId(item))
  }
  watch(() => blocks.blockedIds, dropBlocked)
  // A restored list can hold items of people who were blocked in the meantime, and the watcher
  // only runs on later changes.
  dropBlocked()
  for (const postId of removedIds) list.remove(postId)

  const status = computed(() => {
    if (needsSignIn.value) return 'signed-out'
    if (view.value.tab === 'top') return search.state.value === 'idle' ? 'found' : search.state.value
    // Checked before the error, so a failure on a later page leaves the loaded items on screen.
    if (list.items.length > 0) return 'list'
    if (list.state.status === 'error') return 'error'
    return list.state.isComplete ? 'empty' : 'loading'
  })

  onBeforeRouteLeave((next) => {
    // Only `found`, `list` and `empty` pass; a loading or failed page isn't stashed.
    const isShown = status.value !== 'loading' && status.value !== 'error' && status.value !== 'signed-out'
    if (!isShown) return
    const snapshot = {
      list: list.keep(),
      loadedTab: view.value.tab,
      userId: userId(),
      view: viewKey.value,
      search: search.answer.value,
      removed: new Set(removedIds),
      layout: layout.value,
    }
    exploreReturn.stash(snapshot, next)
  })

  /** Replaces the address, so that Back leaves the page instead of going through all choices. */
  const show = (next: ExploreState) => router.replace(exploreRoute(next))
  const change = (fields: Partial<ExploreState>) => show({ ...view.value, ...fields })

  // The set hides the post from the search result, which is filtered by it; `list.remove` takes it
  // out of the paged list.
  function removePost(postId: string) {
    removedIds.add(postId)
    list.remove(postId)
  }
  onPostDeleted(removePost)

  return {
    view,
    status,
    list,
    layout,
    search,
    load,
    change,
    switchTab: (tab: ExploreTab) => show(switchExploreTab(view.value, tab)),
    clearSearch: () => show(parseExploreQuery({})),
    /** The list's items, with the type that belongs to this tab. */
    itemsOf: <Tab extends keyof ExploreItems>(_tab: Tab) => list.items as ExploreItems[Tab][],
    // The call inside goes to the function from `usePostsApi`, not to this method. The post is
    // removed only after that call succeeds, so a failure leaves it in place.
    async hidePost(postId: string) {
      if (!(await hidePost(postId))) return toast.showError()
      removePost(postId)
      toast.showSuccess(t('social.postCard.notice.hidden'))
    },
    noteLike(playlistId: string, isLiked: boolean) {
      // The list holds playlists only on this tab, but the search answer can outlive a change of
      // tab, so it is updated on each.
      if (view.value.tab === 'playlists') noteLike(list.items, playlistId, isLiked)
      noteLike(search.answer.value?.result.playlists ?? [], playlistId, isLiked)
    },
  }
}

import { getCurrentScope, reactive, toRaw } from 'vue'
import { onReconnected } from './connection.ts'
import { isLastPage, type Page, type ReadResult } from './page.ts'

interface PagedListOptions<Item> {
  /** Reads one page of what the screen shows now. It may say that what the list belongs to is gone. */
  read(page: number, size: number): Promise<ReadResult<Page<Item>, 'error' | 'not-found'>>
  idOf(item: Item): string
  size?: number
  /** An earlier list's `keep()`: this one shows the same at once, and reads on from its end. */
  kept?: KeptList<Item> | undefined
}

/** A list as it stood when the player left its page: what it showed, and where its next page begins. */
export interface KeptList<Item> {
  readonly items: readonly Item[]
  readonly total: number | undefined
  readonly isComplete: boolean
  readonly readTo: number
  readonly gone: number
  readonly removed: readonly string[]
}

export type PagedList<Item> = ReturnType<typeof createPagedList<Item>>

/**
 * A list of the service that is read page by page while it changes. Only the answer to the newest question counts, an
 * entry stands in it once, and after a deletion the page with the gap is read again, so that no entry is skipped.
 * What changes in an entry shows. A page that failed is read again once the service can be reached again.
 */
export function createPagedList<Item>({ read, idOf, size = 20, kept }: PagedListOptions<Item>) {
  const items = reactive([...(kept?.items ?? [])]) as Item[]
  const state = reactive({
    status: (kept ? 'done' : 'idle') as 'idle' | 'loading' | 'done' | 'error' | 'not-found',
    /** An answer has come since the last reset. */
    hasLoaded: kept !== undefined,
    isComplete: kept?.isComplete ?? false,
    /** The next page was asked for and has not come yet. A refresh in between brings it, too, or it comes after that. */
    isMoreWanted: false,
    /** As the service counts, and the player's own additions and removals since; undefined while it has not said. */
    total: kept?.total,
  })
  /** How many entries of the service's list have been read, and how many of those were deleted since. */
  let { readTo, gone } = kept ?? { readTo: 0, gone: 0 }
  /** Removed on this screen. A page that was asked for before that may still hold them. */
  const removed = new Set(kept?.removed)
  /** Deletions that the service has not answered yet. */
  const deletions = new Set<Promise<unknown>>()
  let question = 0

  /** Takes one page, and answers whether it brought anything new. */
  function take({ content, page: place }: Page<Item>, number: number) {
    const known = new Set([...removed, ...items.map(idOf)])
    const fresh = content.filter((item) => !known.has(idOf(item)))
    items.push(...fresh)
    readTo = (number + 1) * size
    state.isComplete = isLastPage(place)
    state.total = place?.totalElements
    state.hasLoaded = true
    return fresh.length > 0
  }

  /** Where a page begins is only certain once the service has answered all deletions. */
  async function isStillAsked(asked: number) {
    while (deletions.size > 0) {
      await Promise.allSettled(deletions)
      if (asked !== question) return false
    }
    return true
  }

  /**
   * When others delete entries, the rest moves up, maybe to a page that was read already. Answers whether that
   * happened.
   */
  function countDeletedByOthers({ page: place }: Page<Item>) {
    const fewer = (state.total ?? 0) - (place?.totalElements ?? Infinity)
    if (fewer <= 0) return false
    gone += fewer
    state.total = place?.totalElements
    return true
  }

  async function load({ hasLookedBack = false } = {}): Promise<void> {
    const asked = ++question
    state.status = 'loading'
    state.isMoreWanted = true
    if (deletions.size > 0 && !(await isStillAsked(asked))) return
    const goneBefore = gone
    const number = Math.floor(Math.max(0, readTo - gone) / size)
    const answer = await read(number, size)
    if (asked !== question) return
    state.isMoreWanted = false
    if (answer.status !== 'ok') {
      state.status = answer.status
      return
    }
    if (!hasLookedBack && countDeletedByOthers(answer.data)) return load({ hasLookedBack: true })
    gone -= goneBefore
    if (!take(answer.data, number) && !state.isComplete) return load({ hasLookedBack })
    state.status = 'done'
  }

  /** Reads anew what is listed. It stays on the screen until all of it is there, and when a page fails. */
  async function refresh() {
    const asked = ++question
    state.status = 'loading'
    if (deletions.size > 0 && !(await isStillAsked(asked))) return
    const goneBefore = gone
    const bringsMore = state.isMoreWanted
    const pages = Math.max(1, Math.ceil(readTo / size) + Number(bringsMore))
    const answers = await Promise.all(Array.from({ length: pages }, (_, number) => read(number, size)))
    if (asked !== question) return
    if (answers.every((answer) => answer.status === 'ok')) {
      items.length = 0
      gone -= goneBefore
      for (const [number, { data }] of answers.entries()) take(data, number)
      if (bringsMore || state.isComplete) state.isMoreWanted = false
    }
    if (state.isMoreWanted) return load()
    state.status = state.hasLoaded ? 'done' : 'error'
  }

  // Without a scope, nothing would ever end this.
  if (getCurrentScope()) onReconnected(() => state.status === 'error' && load())

  function reset() {
    question++
    items.length = 0
    readTo = 0
    gone = 0
    removed.clear()
    deletions.clear()
    Object.assign(state, { status: 'idle', hasLoaded: false, isComplete: false, isMoreWanted: false, total: undefined })
  }

  function add(item: Item, at = 0) {
    const id = idOf(item)
    if (items.some((each) => idOf(each) === id)) return
    removed.delete(id)
    items.splice(at, 0, item)
    if (state.total !== undefined) state.total++
  }

  function remove(id: string): number {
    const at = items.findIndex((item) => idOf(item) === id)
    if (at < 0) return at
    items.splice(at, 1)
    removed.add(id)
    gone++
    if (state.total) state.total--
    return at
  }

  return {
    items,
    state,
    reset,
    /** Starts over from the first page. */
    reload() {
      reset()
      return load()
    },
    refresh,
    /** The next page; the same one again after it failed. */
    async loadMore() {
      if (state.isComplete) return
      if (state.status === 'loading') state.isMoreWanted = true
      else await load()
    },
    /** For a new list to go on from when the player comes back to the page; undefined before the first answer. */
    keep: (): KeptList<Item> | undefined =>
      state.hasLoaded
        ? {
            items: [...toRaw(items)],
            total: state.total,
            isComplete: state.isComplete,
            readTo,
            gone,
            removed: [...removed],
          }
        : undefined,
    /** An entry that the player has just made, or one that is put back. */
    add,
    /** Answers where it stood, for `add` to put it back when the service refuses; -1 for an unknown entry. */
    remove,
    /** Removes an entry while the service deletes it, and puts it back beside its neighbour when that fails. */
    async discard(id: string, deletion: Promise<boolean>): Promise<boolean> {
      const at = items.findIndex((item) => idOf(item) === id)
      const [item, neighbour] = items.slice(at, at + 2)
      remove(id)
      deletions.add(deletion)
      const isDeleted = await deletion
      const isSameList = deletions.delete(deletion)
      if (!isDeleted && isSameList && item !== undefined) {
        const place = neighbour === undefined ? -1 : items.indexOf(neighbour)
        // It still counts as gone: the service may have deleted it though no answer came.
        add(item, place < 0 ? items.length : place)
      }
      return isDeleted
    },
  }
}

import { computed, ref, shallowRef } from 'vue'
import { useBlockStore } from '../../domain/blocks/block-store.ts'
import type { Game } from '../../domain/games/game.ts'
import { gamesOf } from '../../domain/games/games-api.ts'
import { globalSearch, type SearchResult } from '../../domain/search/global-search.ts'

/** The result of the general search. */
export interface FoundItems extends Omit<SearchResult, 'unifiedGames' | 'externalGames'> {
  readonly games: readonly Game[]
}

export interface SearchAnswer {
  readonly text: string
  readonly result: FoundItems
}

export async function searchEverything(text: string): Promise<SearchAnswer> {
  const { unifiedGames, externalGames, ...others } = await globalSearch(text)
  const games = unifiedGames ? gamesOf(unifiedGames) : (externalGames ?? [])
  return { text, result: { ...others, games } }
}

/** The result of the search in the address. `isRemoved`: the player has hidden or deleted the post. */
export function useSearchResult(isRemoved: (postId: string) => boolean, kept?: SearchAnswer) {
  const blocks = useBlockStore()
  const answer = shallowRef(kept)
  const state = ref<'idle' | 'loading' | 'error'>('idle')
  /** Increases with each search, so that only the latest answer is used. */
  let question = 0

  const found = computed(() => {
    if (!answer.value) return undefined
    const { users, posts, playlists, reviews, ...others } = answer.value.result
    return {
      ...others,
      users: users.filter(({ userId }) => !blocks.isBlocked(userId)),
      posts: posts.filter(({ postId, author }) => !blocks.isBlocked(author.userId) && !isRemoved(postId)),
      playlists: playlists.filter(({ user }) => !blocks.isBlocked(user.userId)),
      reviews: reviews.filter(({ user }) => !blocks.isBlocked(user.userId)),
    }
  })

  return {
    answer,
    found,
    state,
    /**
     * Ignores the search that is running. `forgets` also removes the last result, for example after a change of
     * account.
     */
    reset({ forgets = false } = {}) {
      question++
      state.value = 'idle'
      if (forgets) answer.value = undefined
    },
    /** Returns whether there is a result. After a failure, see `state`. */
    async load(text: string): Promise<boolean> {
      if (answer.value?.text === text) return true
      const mine = ++question
      state.value = 'loading'
      const next = await searchEverything(text).catch(() => undefined)
      if (mine !== question) return false
      if (next) answer.value = next
      state.value = next ? 'idle' : 'error'
      return next !== undefined
    },
  }
}

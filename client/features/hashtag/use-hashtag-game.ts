import { ref, shallowRef, watch } from 'vue'
import type { PostGame } from '../../domain/games/post-game-link.ts'
import { usePostsApi } from '../../domain/posts/posts-api.ts'

/** The game that goes by a hashtag, if one does. */
export function useHashtagGame(tag: () => string) {
  const { getHashtagGame } = usePostsApi()
  const game = shallowRef<PostGame>()
  const isKnown = ref(false)

  watch(
    tag,
    async (wanted) => {
      game.value = undefined
      isKnown.value = !wanted
      if (!wanted) return
      const answer = await getHashtagGame(wanted)
      if (wanted !== tag()) return
      // Without an answer, the posts still have their page.
      game.value = (answer.status === 'ok' && answer.data) || undefined
      isKnown.value = true
    },
    { immediate: true },
  )

  return { game, isKnown }
}

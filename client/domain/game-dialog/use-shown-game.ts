import { ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { type Game, gamePath } from '../games/game.ts'

/** Leads to a game: to its own page, or to `ExternalGameDetailModal` over this screen when it has none. */
export function useShownGame() {
  const router = useRouter()
  /** Kept while the dialog closes, because an action that was started there may still be running. */
  const game = shallowRef<Game>()
  const isOpen = ref(false)

  return {
    game,
    isOpen,
    show(next: Game) {
      if (next.pathlumeEligible) return void router.push(gamePath(next.externalGameId))
      game.value = next
      isOpen.value = true
    },
  }
}

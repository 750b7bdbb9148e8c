import { onScopeDispose, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import { useAnalyticsTracking } from '../../core/analytics/engagement.ts'
import { usePageHead } from '../../core/navigation/document-head.ts'
import { findResult } from '../../core/service/quiet.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { type Game, gamePath } from '../../domain/games/game.ts'
import { useGamesApi } from '../../domain/games/games-api.ts'

/** Tells how long the player looks at the game, from now until they leave the page. */
function useDwellTime(externalGameId: string) {
  const { trackDetailView, trackDetailDwell } = useAnalyticsTracking()
  let since: number | undefined
  onScopeDispose(() => {
    if (since !== undefined) trackDetailDwell(externalGameId, 'GAME', performance.now() - since)
  })
  return () => {
    since = performance.now()
    trackDetailView(externalGameId, 'GAME')
  }
}

/** The game that a page shows. One that doesn't exist leads home. */
export function useGame(externalGameId: string) {
  const { t } = useI18n()
  const router = useRouter()
  const toast = useKestovaToast()
  const { getExternalGame } = useGamesApi()
  const startDwell = useDwellTime(externalGameId)
  const game = shallowRef<Game>()
  const state = ref<'loading' | 'ok' | 'error'>('loading')
  let hasLeft = false
  onScopeDispose(() => (hasLeft = true))

  async function load() {
    state.value = 'loading'
    const answer = await findResult(getExternalGame(externalGameId), 'Error fetching external game:')
    if (hasLeft) return
    if (answer.status === 'not-found') {
      await router.replace('/')
      toast.showError(t('toast.gameDetails.error'))
      return
    }
    state.value = answer.status
    if (answer.status !== 'ok') return
    game.value = answer.data
    startDwell()
  }
  void load()

  usePageHead({
    title: () => game.value?.name,
    description: () => game.value?.description?.trim() || undefined,
    image: () => game.value?.storeImageUrl || undefined,
    canonicalPath: () => game.value && gamePath(externalGameId),
  })

  return { game, state, load }
}

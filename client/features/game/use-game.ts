/*
 * Loads the game of a detail page and lets the rest follow from the read's status. Success starts
 * the measuring of the visit, a missing game leads to the home page, and other failures leave the
 * player where they are. The page's head follows the loaded data.
 */
import { onScopeDispose, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRouter } from 'vue-router'
import { useAnalyticsTracking } from '../../core/analytics/engagement.ts'
import { usePageHead } from '../../core/navigation/document-head.ts'
import { findResult } from '../../core/service/quiet.ts'
import { useRead } from '../../core/service/use-read.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { gamePath } from '../../domain/games/game.ts'
import { useGamesApi } from '../../domain/games/games-api.ts'

/** Measures how long the player looks at the game's page. */
function useDwellTime(externalGameId: string) {
  const { trackDetailView, trackDetailDwell } = useAnalyticsTracking()
  let since: number | undefined
  // The time is sent when the page's scope ends, and only if the game was ever shown.
  onScopeDispose(() => {
    if (since !== undefined) trackDetailDwell(externalGameId, 'GAME', performance.now() - since)
  })
  return () => {
    // A second successful load neither restarts the clock nor counts as another view.
    if (since !== undefined) return
    since = performance.now()
    trackDetailView(externalGameId, 'GAME')
  }
}

/** The game of a page. If it doesn't exist, the player is sent to the home page. */
export function useGame(externalGameId: string) {
  const { t } = useI18n()
  const router = useRouter()
  const toast = useKestovaToast()
  const { getExternalGame } = useGamesApi()
  const startDwell = useDwellTime(externalGameId)
  const game = useRead(() => findResult(getExternalGame(externalGameId), 'Error fetching external game:'))

  async function leave() {
    // Replacing the entry keeps the back button from returning to the missing game. The message
    // waits until the navigation is over.
    await router.replace('/')
    toast.showError(t('toast.gameDetails.error'))
  }
  watch(
    () => game.status,
    (status) => {
      if (status === 'ok') startDwell()
      if (status === 'not-found') void leave()
    },
  )

  usePageHead({
    title: () => game.data?.name,
    description: () => game.data?.description?.trim() || undefined,
    image: () => game.data?.storeImageUrl || undefined,
    canonicalPath: () => game.data && gamePath(externalGameId),
  })

  return game
}

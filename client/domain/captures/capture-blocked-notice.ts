import { onScopeDispose } from 'vue'
import { useI18n } from 'vue-i18n'
import { getBridge } from '../../core/build.ts'
import { toastBus } from '../../core/toast/toast-bus.ts'

/** Says which game runs with more rights than Kestova and so cannot be captured, until the player has read it. */
export function useCaptureBlockedNotice() {
  const capture = getBridge()?.capture
  if (!capture) return
  const { t } = useI18n()
  let shownFor: string | null | undefined

  function show(game: string | null) {
    shownFor = game
    void toastBus.add.trigger({
      severity: 'warn',
      summary: t('desktop.captureBlocked.title'),
      detail: game ? t('desktop.captureBlocked.bodyNamed', { game }) : t('desktop.captureBlocked.body'),
    })
  }

  onScopeDispose(capture.onElevationBlocked(({ blocked, game }) => blocked && show(game)))
  capture.getElevationBlocked().then(
    ({ blocked, game }) => blocked && shownFor !== game && show(game),
    () => {},
  )
}

import { onScopeDispose } from 'vue'
import { onBeforeRouteLeave, useRouter } from 'vue-router'

/** For a page that navigates by itself: whether its player is already on the way to another one, which may still load. */
export function useIsLeaving(): () => boolean {
  const router = useRouter()
  let isLeaving = false
  const stay = () => void (isLeaving = false)
  onBeforeRouteLeave(() => void (isLeaving = true))
  onScopeDispose(router.afterEach(stay))
  onScopeDispose(router.onError(stay)) // `afterEach` isn't called if the other page can't load
  return () => isLeaving
}

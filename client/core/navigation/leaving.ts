import { onScopeDispose } from 'vue'
import { onBeforeRouteLeave, useRouter } from 'vue-router'

/** For a page that navigates by itself: whether its player is already on the way to another one, which may still load. */
export function useIsLeaving(): () => boolean {
  let isLeaving = false
  onBeforeRouteLeave(() => void (isLeaving = true))
  onScopeDispose(useRouter().afterEach(() => void (isLeaving = false)))
  return () => isLeaving
}

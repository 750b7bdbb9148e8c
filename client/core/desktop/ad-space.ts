import { onScopeDispose, reactive, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { isDesktop } from '../build.ts'

/**
 * Whether there are ads. They are shown by an element of the game platform; without the platform, no space is left for
 * them.
 */
export const hasAds = () => isDesktop() && !(document.createElement('owadview') instanceof HTMLUnknownElement)

const requests = reactive(new Set<symbol>())

export const isAdDockRequested = () => requests.size > 0

/** Overlays that cover the page's own ads ask for the one at the bottom, as long as they are there and `isActive`. */
export function requestAdDock(isActive: MaybeRefOrGetter<boolean> = true) {
  const request = Symbol('ad dock')
  watch(
    () => toValue(isActive),
    (isWanted) => (isWanted ? requests.add(request) : requests.delete(request)),
    { immediate: true },
  )
  onScopeDispose(() => requests.delete(request))
}

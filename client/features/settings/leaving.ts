import {
  isNavigationFailure,
  NavigationFailureType,
  type NavigationFailure,
  type RouteLocationNormalized,
} from 'vue-router'

const wasReplaced = () => (window.history.state as { replaced?: unknown } | null)?.replaced === true

/** Whether a navigation leads away from the settings, which lie over the page; it may lead to that very page. */
export function leavesSettings(
  to: RouteLocationNormalized,
  from: RouteLocationNormalized,
  failure?: NavigationFailure | void,
): boolean {
  if (failure) return isNavigationFailure(failure, NavigationFailureType.duplicated)
  const opensThem = from.matched.length === 0 || to.redirectedFrom?.meta.opensSettings === true
  const onlyChangesQuery = to.path === from.path && wasReplaced()
  return !opensThem && !onlyChangesQuery
}

import {
  isNavigationFailure,
  NavigationFailureType,
  type NavigationFailure,
  type RouteLocationNormalized,
} from 'vue-router'

const wasReplaced = () => (window.history.state as { replaced?: unknown } | null)?.replaced === true

/** Whether a navigation leaves the settings. They cover a page, and a navigation to that page also leaves them. */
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

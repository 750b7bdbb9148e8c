import { computed, onScopeDispose, shallowReactive } from 'vue'

const claims = shallowReactive(new Set<() => boolean>())

/** Something that the player works with needs the window's lower corner, in which buttons float over other pages. */
export const isCornerNeeded = computed(() => [...claims].some((isNeeded) => isNeeded()))

export function useFreeCorner(isNeeded: () => boolean = () => true) {
  claims.add(isNeeded)
  onScopeDispose(() => claims.delete(isNeeded))
}

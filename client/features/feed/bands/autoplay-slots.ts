import { computed, onScopeDispose, shallowReactive, watch } from 'vue'

/** The visible share of each card that could play, in the order in which they were added. */
const shares = shallowReactive(new Map<symbol, number>())

/**
 * Lets only the most visible card on the page play its trailer. If two are equally visible, the one that was added
 * first plays.
 */
export function useAutoplaySlot({ isEligible, share }: { isEligible: () => boolean; share: () => number }) {
  const slot = Symbol('trailer')

  watch(
    () => (isEligible() ? share() : 0),
    (shown) => {
      if (shown > 0) shares.set(slot, shown)
      else shares.delete(slot)
    },
    { immediate: true },
  )
  onScopeDispose(() => shares.delete(slot))

  return computed(() => {
    const most = Math.max(...shares.values())
    return [...shares].find(([, shown]) => shown === most)?.[0] === slot
  })
}

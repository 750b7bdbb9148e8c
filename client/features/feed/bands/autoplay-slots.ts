import { computed, onScopeDispose, shallowReactive, watch } from 'vue'

/** How much of each card shows, for all that could play; those that came first stand first. */
const shares = shallowReactive(new Map<symbol, number>())

/** Of all cards on the page only the one that shows most may play its trailer; of equal ones the first that came. */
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

import { computed, shallowRef } from 'vue'

interface Leave {
  /** The clip is about to be posted, rather than closed. */
  isPost: boolean
  run: () => void
}

/** A trim that was set but not saved would be lost: whoever leaves the clip is asked first. */
export function usePendingTrim({ isPending, discard }: { isPending: () => boolean; discard: () => void }) {
  const held = shallowRef<Leave>()

  return {
    held,
    isAsking: computed({
      get: () => held.value !== undefined,
      set: (isOpen) => {
        if (!isOpen) held.value = undefined
      },
    }),
    leave(run: () => void, isPost = false) {
      if (isPending()) held.value = { run, isPost }
      else run()
    },
    discardAndLeave() {
      const leave = held.value
      held.value = undefined
      discard()
      leave?.run()
    },
  }
}

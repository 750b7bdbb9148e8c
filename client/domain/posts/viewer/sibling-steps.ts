import { computed, nextTick, watch, type Ref } from 'vue'
import type { Post } from '../post.ts'

export type Direction = 'previous' | 'next'

interface SiblingStepsOptions {
  shown: () => Post | undefined
  siblings: () => readonly Post[]
  navigate: (post: Post) => void
  /** The viewer's buttons, while they are there. */
  buttons: Readonly<Ref<Partial<Record<Direction | 'close', HTMLElement | undefined>>>>
}

/** Steps through the posts of the list that the viewer was opened from. */
export function useSiblingSteps({ shown, siblings, navigate, buttons }: SiblingStepsOptions) {
  const place = computed(() => siblings().findIndex(({ postId }) => postId === shown()?.postId))
  const targets = computed(() => ({
    previous: siblings()[place.value - 1],
    next: place.value < 0 ? undefined : siblings()[place.value + 1],
  }))
  /** The button that was pressed keeps the focus as long as it can be pressed again. */
  let pressed: Direction | undefined

  function step(direction: Direction) {
    const target = targets.value[direction]
    if (!target) return
    pressed = document.activeElement === buttons.value[direction] ? direction : undefined
    navigate(target)
  }

  watch(
    () => shown()?.postId,
    async () => {
      if (!pressed) return
      const other = pressed === 'next' ? 'previous' : 'next'
      const usable = [pressed, other].find((direction) => targets.value[direction as Direction])
      pressed = undefined
      await nextTick()
      buttons.value[(usable as Direction | undefined) ?? 'close']?.focus()
    },
  )

  return { targets, step }
}

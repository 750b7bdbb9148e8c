import { computed, shallowRef } from 'vue'

interface Choice {
  label: string
  run: () => unknown
  kind?: 'primary' | 'danger'
  disabled?: boolean
  busy?: boolean
}

/** One question to the player, as a dialog: the title asks, each choice answers. */
export interface Question {
  title: string
  texts: readonly string[]
  /** The quiet way out. */
  cancel: string
  choices: readonly Choice[]
  /** What is asked about, so that nothing else takes it away meanwhile. */
  itemId?: string
  /** Work that was agreed to runs; the dialog waits for it. */
  isHeld?: boolean
}

/** The page's one question at a time. It is a function, so that it follows what is learned while it is open. */
export function useQuestions() {
  const open = shallowRef<{ question: () => Question; onClose: (() => void) | undefined }>()

  function replace(next: typeof open.value) {
    open.value?.onClose?.()
    open.value = next
  }

  return {
    question: computed(() => open.value?.question()),
    /** Answers how to close this question, and none that came after it. */
    ask(question: () => Question, onClose?: () => void) {
      const asked = { question, onClose }
      replace(asked)
      return () => {
        if (open.value === asked) replace(undefined)
      }
    },
    close: () => replace(undefined),
  }
}
export type Questions = ReturnType<typeof useQuestions>

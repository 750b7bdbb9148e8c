import { computed, shallowRef } from 'vue'

interface Choice {
  label: string
  run: () => unknown
  kind?: 'primary' | 'danger'
  disabled?: boolean
  busy?: boolean
  /** Enter chooses it: for what can be undone. */
  hasFocus?: boolean
}

/** A question to the player, shown as a dialog. The title asks, and each choice is a button. */
export interface Question {
  title: string
  texts: readonly string[]
  /** The label of the button that changes nothing. */
  cancel: string
  choices: readonly Choice[]
  /** The item that the question is about, so that nothing else deletes it meanwhile. */
  itemId?: string
  /** The chosen work is running, so the dialog stays open. */
  isHeld?: boolean
}

/** Holds the question that is open. It is a function, so that its texts change with new information. */
export function useQuestions() {
  const open = shallowRef<{ question: () => Question; onClose: (() => void) | undefined }>()

  function replace(next: typeof open.value) {
    open.value?.onClose?.()
    open.value = next
  }

  return {
    question: computed(() => open.value?.question()),
    /** Returns a function that closes this question, but no later one. */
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

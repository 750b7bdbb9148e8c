import { readonly, ref, shallowRef } from 'vue'

/** What is asked before something weighty is done. */
export interface Question {
  readonly title: string
  readonly message: string
  /** The name of whom it is about, where the message leaves that open. */
  readonly person?: string | undefined
  readonly severity?: 'info' | 'warn' | 'error'
  /** Repeats the question's verb. */
  readonly confirmLabel?: string
  /** The question stays until this is done, and after a `false`, too, so that one can try again. */
  readonly run: () => unknown
}

const question = shallowRef<Question>()
const isOpen = ref(false)
const isRunning = ref(false)

/** Asks; what the question is about happens only after a yes. */
export function askFirst(next: Question) {
  if (isRunning.value) return
  question.value = next
  isOpen.value = true
}

/** For the dialog that shows the question. */
export const useQuestion = () => ({
  question: readonly(question),
  isOpen,
  isRunning: readonly(isRunning),
  async confirm() {
    if (!question.value || isRunning.value) return
    isRunning.value = true
    try {
      if ((await question.value.run()) !== false) isOpen.value = false
    } finally {
      isRunning.value = false
    }
  },
})

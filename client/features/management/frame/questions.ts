import { readonly, ref, shallowRef } from 'vue'

/** A question before an action with consequences. */
export interface Question {
  readonly title: string
  readonly message: string
  /** The name of the person, if the message doesn't contain it. */
  readonly person?: string | undefined
  readonly severity?: 'info' | 'warn' | 'error'
  /** The same verb as in the question. */
  readonly confirmLabel?: string
  /** The question stays open until this has ended. If it returns `false`, it stays open, so that one can try again. */
  readonly run: () => unknown
}

const question = shallowRef<Question>()
const isOpen = ref(false)
const isRunning = ref(false)

/** Shows the question, and runs its action if it is confirmed. */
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

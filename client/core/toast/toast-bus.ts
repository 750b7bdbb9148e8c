import { createEventHook } from '@vueuse/core'

export interface ToastMessage {
  readonly severity: 'success' | 'info' | 'warn' | 'error'
  /** The title line, already translated. */
  readonly summary: string
  readonly detail?: string
  /** Milliseconds until the toast goes by itself. Without it, the player closes the toast. */
  readonly life?: number
  readonly action?: ToastAction
  /** An icon's name, in place of the kind's own. */
  readonly icon?: string
  readonly styleClass?: typeof ACHIEVEMENT_CLASS
}

export interface ToastAction {
  readonly label: string
  readonly run: () => void
}

export const ACHIEVEMENT_CLASS = 'achievement-toast-message'

/** Anyone may post a message; the one host in the root view shows it. */
export const toastBus = {
  add: createEventHook<[message: ToastMessage]>(),
  remove: createEventHook<[message: ToastMessage]>(),
}

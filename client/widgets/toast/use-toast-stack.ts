import { onScopeDispose, shallowReactive } from 'vue'
import { toastBus, type ToastMessage } from '../../core/toast/toast-bus.ts'

interface ShownToast {
  readonly id: number
  readonly message: ToastMessage
}

/** Two actions may do different things even if they have the same name. */
const isSame = (one: ToastMessage, other: ToastMessage) =>
  !one.action &&
  !other.action &&
  one.severity === other.severity &&
  one.summary === other.summary &&
  one.detail === other.detail

/** The visible toasts, oldest first. The time of each runs unless the stack is paused. */
export function useToastStack() {
  const toasts = shallowReactive<ShownToast[]>([])
  const clocks = new Map<ToastMessage, { remaining: number; startedAt: number; timer: number | undefined }>()
  let nextId = 0
  let paused = false

  function start(message: ToastMessage) {
    const clock = clocks.get(message)
    if (!clock || paused) return
    clock.startedAt = Date.now()
    clock.timer = window.setTimeout(() => remove(message), clock.remaining)
  }

  /** Shows a message. If the same one is still visible, it is replaced. */
  function add(message: ToastMessage) {
    const said = toasts.find((toast) => isSame(toast.message, message))
    toasts.push({ id: nextId++, message })
    if (said) remove(said.message)
    if (message.life === undefined) return
    clocks.set(message, { remaining: message.life, startedAt: 0, timer: undefined })
    start(message)
  }

  function remove(message: ToastMessage) {
    window.clearTimeout(clocks.get(message)?.timer)
    clocks.delete(message)
    const place = toasts.findIndex((toast) => toast.message === message)
    if (place >= 0) toasts.splice(place, 1)
    if (toasts.length === 0) paused = false // a toast that was removed can't report that the pointer has left it
  }

  function pause() {
    if (paused) return
    paused = true
    for (const clock of clocks.values()) {
      window.clearTimeout(clock.timer)
      clock.remaining -= Date.now() - clock.startedAt
    }
  }

  function resume() {
    if (!paused) return
    paused = false
    for (const message of clocks.keys()) start(message)
  }

  const listeners = [toastBus.add.on(add), toastBus.remove.on(remove)]
  onScopeDispose(() => {
    for (const { off } of listeners) off()
    for (const { timer } of clocks.values()) window.clearTimeout(timer)
  })

  return { toasts, pause, resume }
}

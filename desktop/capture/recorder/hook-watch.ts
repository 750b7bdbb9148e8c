const DELIVERY_MS = 150_000

/**
 * A game can be recorded by hooking its process, but the hook may stay without a picture, for instance while another
 * program has one there. This watches for that, and gives such a hook up.
 */
export interface HookWatch {
  /** A buffer is about to start. Pictures that are delivered from now on are its own. */
  expect(): void
  /** It has started. Without a hook there is nothing to watch. */
  started(gameKey: string | undefined, isHooked: boolean): void
  stopped(): void
  delivered(): void
  /** Whether the running buffer's hook has not given a picture yet. */
  isPending(): boolean
  /** Whether it should have by now. */
  isOverdue(): boolean
  /** Gives the hook up if it is still without a picture. */
  check(): Promise<void>
  /** The game's next buffer doesn't begin to wait anew, but goes on where this one ends. */
  keepWaiting(): void
  forget(): void
}

interface HookWatchOptions {
  isReplayActive(): Promise<boolean>
  /** Whether the running buffer is to stay, so that its hook matters. */
  isBufferWanted(): boolean
  giveUp(): void
}

interface Hook {
  gameKey: string | undefined
  sinceMs: number
}

export function createHookWatch({ isReplayActive, isBufferWanted, giveUp }: HookWatchOptions): HookWatch {
  /** Of the running buffer. */
  let hook: Hook | undefined
  /** Of the buffer before. */
  let kept: Hook | undefined
  let hasDelivered = false
  let timer: NodeJS.Timeout | undefined

  const isPending = () => hook !== undefined && !hasDelivered
  const dueInMs = () => (hook?.sinceMs ?? 0) + DELIVERY_MS - performance.now()

  async function check() {
    const checked = hook
    const applies = () => hook === checked && isPending() && isBufferWanted()
    if (!applies()) return
    const isActive = await isReplayActive()
    if (!applies()) return
    if (isActive) hasDelivered = true
    else giveUp()
  }

  return {
    expect() {
      hasDelivered = false
    },
    started(gameKey, isHooked) {
      const sinceMs = kept?.gameKey === gameKey ? kept?.sinceMs : undefined
      hook = isHooked ? { gameKey, sinceMs: sinceMs ?? performance.now() } : undefined
      kept = undefined
      clearTimeout(timer)
      if (!isPending()) return
      timer = setTimeout(() => void check(), Math.max(0, dueInMs()))
      timer.unref()
    },
    stopped() {
      clearTimeout(timer)
      hook = undefined
    },
    delivered() {
      clearTimeout(timer)
      hasDelivered = true
    },
    isPending,
    isOverdue: () => isPending() && dueInMs() <= 0,
    check,
    keepWaiting() {
      kept = isPending() ? hook : undefined
    },
    forget() {
      kept = undefined
    },
  }
}

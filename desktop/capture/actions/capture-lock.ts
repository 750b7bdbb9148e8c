/** Why nothing may be captured at the moment: an update is due, or the service cannot be reached. */
type CaptureLockReason = 'update' | 'offline'

export interface CaptureLock {
  readonly reason: CaptureLockReason | undefined
  /** Any other value opens the lock. */
  set(reason: unknown): void
}

export function createCaptureLock(): CaptureLock {
  let reason: CaptureLockReason | undefined
  return {
    get reason() {
      return reason
    },
    set(wanted) {
      reason = wanted === 'update' || wanted === 'offline' ? wanted : undefined
    },
  }
}

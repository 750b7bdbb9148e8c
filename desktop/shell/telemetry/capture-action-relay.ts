import type { CaptureAction } from '../../../shared/bridge/shell.ts'

const MOST_QUEUED = 25

/** Passes capture events on to the page, which counts them. Keeps them while no page listens. */
export interface CaptureActionRelay {
  record(action: CaptureAction): void
  /** Hands out what has queued up, oldest first. From now on the page listens. */
  drain(): CaptureAction[]
  /** A page that listened before is back. */
  attach(): void
  /** The page that listened has gone. */
  detach(): void
}

export function createCaptureActionRelay({
  hasPage,
  send,
}: {
  hasPage: () => boolean
  send: (action: CaptureAction) => void
}): CaptureActionRelay {
  let queue: CaptureAction[] = []
  let attached = false

  function forward(action: CaptureAction) {
    if (!attached || !hasPage()) return false
    try {
      send(action)
      return true
    } catch (error) {
      console.warn('[telemetry] could not forward a capture action', error)
      return false
    }
  }

  function record(action: CaptureAction) {
    if (!forward(action)) queue = [...queue, action].slice(-MOST_QUEUED)
  }

  function drain() {
    attached = true
    const drained = queue
    queue = []
    return drained
  }

  return {
    record,
    drain,
    attach: () => drain().forEach(record),
    detach() {
      attached = false
    },
  }
}

import { createSpacedQueue, type RunSpaced } from '../../../core/service/spaced-queue.ts'

const GAP_MS = 400

/** Lets calls of one kind leave with a pause in between, without waiting for each other's answers. */
export function createSendTurns() {
  const queues = new Map<string, RunSpaced>()
  return (kind: string): Promise<void> => {
    const queue = queues.get(kind) ?? createSpacedQueue(GAP_MS)
    queues.set(kind, queue)
    return queue(async () => {})
  }
}

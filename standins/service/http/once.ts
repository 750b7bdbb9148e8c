import { randomUUID } from 'node:crypto'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import type { Call } from './router.ts'

/**
 * A request that is repeated with its key, because its answer was lost, is answered with what it made. `find` looks for
 * that by the key, and `make` keeps the key with it.
 */
export function createOnce<Row>(find: (requestKey: string) => Row | undefined) {
  const making = createSharedTasks<Row>()
  return async ({ player, request }: Call<string, 'player'>, make: (requestKey: string) => Promise<Row>) => {
    const key = request.headers['idempotency-key']?.toString() ?? randomUUID()
    const requestKey = `${player.userId} ${key}`
    return find(requestKey) ?? making.share(requestKey, () => make(requestKey))
  }
}

import { randomUUID } from 'node:crypto'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { Refusal } from './refusal.ts'
import type { Call } from './router.ts'

/** Keys are kept for as long as what was made. */
const MOST_KEY_LETTERS = 200

/**
 * For requests that create something. If one is repeated because its answer was lost, it gets the record that the first
 * one has made. `find` looks that up by the request's key, which `make` stores in the record.
 */
export function createOnce<Row>(find: (requestKey: string) => Row | undefined) {
  const making = createSharedTasks<Row>()
  return async ({ player, request }: Call<string, 'player'>, make: (requestKey: string) => Promise<Row>) => {
    const key = request.headers['idempotency-key']?.toString() ?? randomUUID()
    if (key.length > MOST_KEY_LETTERS) throw new Refusal(400, 'INVALID', 'The Idempotency-Key is too long')
    const requestKey = `${player.userId} ${key}`
    return find(requestKey) ?? making.share(requestKey, () => make(requestKey))
  }
}

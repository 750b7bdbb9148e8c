import { setTimeout as wait } from 'node:timers/promises'
import type { Answer } from '../../service/service-api.ts'

const PAUSE_MS = 1100
const MAX_TRIES = 5
const TOO_MANY_REQUESTS = 429

/** Makes calls one after another with a pause between them, and repeats those that the service was too busy for. */
export function createPacedCalls(): <Body>(call: () => Promise<Answer<Body>>) => Promise<Answer<Body>> {
  let free: Promise<unknown> = Promise.resolve()

  function inTurn<Body>(call: () => Promise<Answer<Body>>) {
    const answer = free.then(call)
    free = answer.then(() => wait(PAUSE_MS, undefined, { ref: false }))
    return answer
  }

  return async function pacedCall(call) {
    let answer = await inTurn(call)
    for (let tries = 1; answer.status === TOO_MANY_REQUESTS && tries < MAX_TRIES; tries += 1)
      answer = await inTurn(call)
    return answer
  }
}

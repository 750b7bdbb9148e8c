import { normaliseKey, normalisePath } from '../../../../shared/game-events/keys.ts'
import { objectOf, readNumber } from '../payload.ts'
import { jsonText } from '../redaction.ts'

const TOLD_AGAIN_MS = 1_500
/** Fields that distinguish two events of the same kind: ids, names and counts. */
const TELLS_APART = /^(?:(?:event|kill|goal)?(?:id|count)|victim\w*|(?:player)?name|total\w*|kills|goals)$/

/** Whether a value distinguishes events. A bare number doesn't: it may be the same every time. */
function tellsWhich(value: unknown) {
  const fields = objectOf(value)
  if (fields) return Object.keys(fields).some((name) => TELLS_APART.test(normaliseKey(name)))
  return typeof value === 'string' && value.trim() !== '' && readNumber(value, 'any') === undefined
}

/** Some games tell an event twice, one right after the other. */
export function createRepetitions(now: () => number) {
  const toldAt = new Map<string, number>()
  return (feature: string, key: string, value: unknown): boolean => {
    if (!tellsWhich(value)) return false
    const event = `${normalisePath(`${feature}/${key}`)} ${typeof value === 'string' ? value : jsonText(value)}`
    const before = toldAt.get(event)
    toldAt.set(event, now())
    return before !== undefined && now() - before <= TOLD_AGAIN_MS
  }
}

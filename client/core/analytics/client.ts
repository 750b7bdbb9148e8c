import { messageOf } from '../../../shared/message-of.ts'
import type { AnalyticsConfig } from '../config.ts'
import { generateRandomString } from '../session/proof-key.ts'
import { readStoredJson, writeStored } from '../stored-values.ts'

/** The site's landing pages read who this visitor is by this name. */
const STATE_PREFIX = 'kestova.analytics.'
const SEND_AFTER_MS = 3000

interface Visitor {
  $user_state: 'anonymous' | 'identified'
  distinct_id: string
}

export interface AnalyticsEvent {
  event: string
  properties: Readonly<Record<string, unknown>>
  /** In milliseconds since the epoch. */
  at: number
}

/** Hands events to the project's collector, several at a time. Losing some is no failure of the client. */
export function createAnalyticsClient({ projectKey, ingestionUrl }: AnalyticsConfig) {
  const stateKey = STATE_PREFIX + projectKey
  let visitor = (readStoredJson(stateKey) as Visitor | undefined) ?? newVisitor()
  let queue: object[] = []
  let timer: ReturnType<typeof setTimeout> | undefined

  function newVisitor(): Visitor {
    return keep({ $user_state: 'anonymous', distinct_id: generateRandomString(32) })
  }

  function keep(next: Visitor): Visitor {
    writeStored(stateKey, JSON.stringify(next))
    return next
  }

  function send() {
    clearTimeout(timer)
    timer = undefined
    if (queue.length === 0) return
    const events = queue
    queue = []
    try {
      // Sent as plain text, which needs no CORS preflight, so that it still goes out while the page closes.
      navigator.sendBeacon(`${ingestionUrl}/batch`, JSON.stringify({ projectKey, events }))
    } catch (error) {
      // Some browsers block this. Nothing else may fail because of it.
      console.warn('Events could not be sent:', messageOf(error))
    }
  }

  function capture({ event, properties, at }: AnalyticsEvent, isUrgent = false) {
    queue.push({ event, properties, timestamp: new Date(at).toISOString(), distinct_id: visitor.distinct_id })
    if (isUrgent) send()
    else timer ??= setTimeout(send, SEND_AFTER_MS)
  }

  window.addEventListener('pagehide', send)

  return {
    capture,
    /** From now on events belong to this user; those of the same visitor from before come along. */
    identify(userId: string): { anonymousId?: string } {
      const previous = visitor
      visitor = keep({ $user_state: 'identified', distinct_id: userId })
      return previous.$user_state === 'anonymous' ? { anonymousId: previous.distinct_id } : {}
    },
    forget() {
      visitor = newVisitor()
    },
  }
}

export type AnalyticsClient = ReturnType<typeof createAnalyticsClient>

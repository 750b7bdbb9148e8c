/*
 * Decides which feed cards were visible long enough to count, and puts their items into a queue
 * that sends them in batches. Once a card's element is registered, either an IntersectionObserver
 * or, on the phone, a throttled scroll check passes its visibility to `report`, which starts or
 * stops a one-second timer. An item is queued when its timer runs out. When the scope ends,
 * running timers are dropped and the queue is flushed.
 */
import { useEventListener, useThrottleFn } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import type { FeedItem, Impression } from '../../../shared/service/feed.ts'
import { isPhone } from '../../core/build.ts'
import { ask } from '../../core/service/ask.ts'
import { createBatchQueue } from '../../core/service/batch-queue.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { feedItemKey } from './feed-rules.ts'

const DWELL_MS = 1000
const ENOUGH = 0.5
/**
 * Steps of 0.05 from 0 to 0.5. A card taller than the window can count well below half of itself:
 * at 2000 px in an 800 px window, 400 px are enough, which is a ratio of 0.2.
 */
const THRESHOLDS = Array.from({ length: 11 }, (_, step) => step / 20)
const SCROLL_CHECK_MS = 200

interface Card {
  readonly impression: Impression
  dwell?: number | undefined
}

const queue = createBatchQueue<Impression>({
  name: 'Feed impression',
  send: (impressions, options) => ask('POST /api/feed/impressions', { body: { impressions } }, options),
  pace: { batchSize: 100, gapMs: 1000, kept: 200 },
})
onSessionEnd('feed impressions', queue.clear)

/** Whether half of the card is visible, or it fills half of the window. */
const isSeen = (visiblePx: number, cardPx: number, windowPx: number) =>
  cardPx > 0 && (visiblePx >= cardPx * ENOUGH || (windowPx > 0 && visiblePx >= windowPx * ENOUGH))

/** Tells the service which items a signed-in player has really seen. Each item counts once while the feed is open. */
export function useFeedImpressions() {
  const session = useAuthenticationStore()
  const seen = new Set<string>()
  const cards = new Map<Element, Card>()

  function count(card: Card) {
    card.dwell = undefined
    const key = feedItemKey(card.impression)
    // Two elements can show the same item and both have a timer running, so the key is checked
    // again here.
    if (seen.has(key)) return
    seen.add(key)
    queue.add(card.impression)
  }

  function stopDwell(card: Card) {
    window.clearTimeout(card.dwell)
    card.dwell = undefined
  }

  function report(element: Element, isVisible: boolean) {
    const card = cards.get(element)
    if (!card) return
    if (!isVisible) return stopDwell(card)
    // A running timer is left alone, as the observer reports at several thresholds while a card
    // scrolls in, and restarting would delay the count.
    if (card.dwell || session.isGuest || seen.has(feedItemKey(card.impression))) return
    card.dwell = window.setTimeout(() => count(card), DWELL_MS)
  }

  /** The phone app's browser reports visibility changes too rarely, so this is also checked when scrolling. */
  function check(element: Element) {
    const { top, bottom, height } = element.getBoundingClientRect()
    // Negative for a card outside the window: with its top at 900 in a window of 800, this gives
    // -100, which `isSeen` rejects.
    const visible = Math.min(bottom, window.innerHeight) - Math.max(top, 0)
    report(element, isSeen(visible, height, window.innerHeight))
  }

  const observer = isPhone()
    ? undefined
    : new IntersectionObserver(
        (entries) => {
          for (const { target, isIntersecting, intersectionRect, boundingClientRect, rootBounds } of entries) {
            const windowPx = rootBounds?.height ?? window.innerHeight
            report(target, isIntersecting && isSeen(intersectionRect.height, boundingClientRect.height, windowPx))
          }
        },
        { threshold: THRESHOLDS },
      )
  if (!observer) {
    // The last argument adds a trailing call, so the position where scrolling stops is checked
    // too.
    const checkAll = useThrottleFn(() => [...cards.keys()].forEach(check), SCROLL_CHECK_MS, true)
    useEventListener(window, 'scroll', checkAll, { capture: true, passive: true })
  }

  onScopeDispose(() => {
    observer?.disconnect()
    for (const card of cards.values()) stopDwell(card)
    cards.clear()
    void queue.flush()
  })

  return {
    observeCard(element: Element | null, { itemType, itemId, reasonCode }: FeedItem, position: number) {
      if (!element) return
      const known = cards.get(element)
      if (known) {
        known.impression.position = position
        return
      }
      cards.set(element, { impression: { itemType, itemId, position, ...(reasonCode && { reasonCode }) } })
      // An observer reports once by itself after `observe`. Without one, the first check is made
      // in a later task, when the card may already be gone.
      if (observer) observer.observe(element)
      else setTimeout(() => cards.has(element) && check(element))
    },
    unobserveCard(element: Element) {
      const card = cards.get(element)
      if (!card) return
      stopDwell(card)
      cards.delete(element)
      observer?.unobserve(element)
    },
    flushImpressions: queue.flush,
  }
}

/*
 * Stands between the code that reports events and the client that sends them. captureEvent stamps
 * an event with its address and time, then holds it or passes it to send, which adds the shared
 * properties and redacts addresses. holdEvents starts the holding and setAuthState ends it, so
 * held events still get an auth_state learned later. The state lives in the module and is shared
 * by all callers; initAnalytics has to run first, because without a client the other calls capture
 * and hold nothing.
 */
import { isDesktop, isPhone } from '../build.ts'
import type { AnalyticsConfig } from '../config.ts'
import type { AuthenticatedAccount, CurrentUser } from '../session/account.ts'
import { createAnalyticsClient, type AnalyticsClient, type AnalyticsEvent } from './client.ts'
import { redactProperties, redactUrl } from './redaction.ts'

const MAX_HELD_EVENTS = 100

type Properties = Readonly<Record<string, unknown>>

export interface CaptureOptions {
  /** Leaves at once, even while the page closes. */
  beacon?: boolean
}

let client: AnalyticsClient | undefined
/**
 * Set once a user outside the staff is identified. Aliasing and resetting do nothing before that.
 */
let isIdentified = false
let isCapturing = true
/** Events that wait until it is known who the user is. */
let held: AnalyticsEvent[] | undefined
let everyEvent: Record<string, string> = {}

/** Without it nothing is counted, and every call here does nothing. */
export function initAnalytics(config: AnalyticsConfig) {
  // Replaces the shared properties as a whole, so an auth_state set earlier would be lost.
  everyEvent = { platform: isDesktop() ? 'desktop' : isPhone() ? 'mobile' : 'web' }
  client = createAnalyticsClient(config)
  // The client added its own pagehide listener just before, so its queue goes out first. This
  // event then needs the beacon option, or it would wait for a timer in a closing page.
  window.addEventListener('pagehide', () => captureEvent('$pageleave', {}, { beacon: true }))
}

function send({ event, properties, at }: AnalyticsEvent, isUrgent?: boolean) {
  // The shared properties come last and win over an event's own of the same name.
  client?.capture({ event, at, properties: redactProperties({ ...properties, ...everyEvent }) }, isUrgent)
}

export function captureEvent(name: string, properties: Properties = {}, { beacon = false }: CaptureOptions = {}) {
  if (!client || !isCapturing) return
  // The time is taken here and not on sending, so a held event keeps its own. A caller may
  // override $current_url.
  const event = { event: name, properties: { $current_url: location.href, ...properties }, at: Date.now() }
  if (held) held = [...held, event].slice(-MAX_HELD_EVENTS)
  else send(event, beacon)
}

export const trackPageView = (path: string, queryOnly: boolean) =>
  captureEvent('$pageview', { query_only: queryOnly, $current_url: location.href, path: redactUrl(path) })

export function holdEvents() {
  if (client) held ??= []
}

/**
 * The state is merged before the events are released, so they carry it too. They go through send,
 * as captureEvent would stamp them with a new time.
 */
export function setAuthState(state: 'guest' | 'signed_in') {
  everyEvent = { ...everyEvent, auth_state: state }
  const waiting = held ?? []
  held = undefined
  for (const event of waiting) send(event)
}

const providerNames: Readonly<Record<string, string>> = {
  'google-oauth2': 'google',
  windowslive: 'microsoft',
  auth0: 'email',
}

/** Through whom an account signs in, as its id tells: "google-oauth2|123" is a Google account. */
export function authProviderOf(accountId: string): string {
  const parts = accountId.split('|')
  if (parts.length < 2) return 'unknown'
  // "oauth2|example|7" gives "example", "auth0|5" gives "email", and "|5" gives "unknown".
  const name = (parts.length > 2 && parts[0] === 'oauth2' ? parts[1] : parts[0])?.trim().toLowerCase() || 'unknown'
  return providerNames[name] ?? name
}

function isoTime(date: string | undefined): string | undefined {
  // A missing date becomes an invalid one, and toISOString would throw on that.
  const time = new Date(date ?? Number.NaN)
  return Number.isNaN(time.getTime()) ? undefined : time.toISOString()
}

/** The staff's own use counts for nothing. */
export function identifyUser(user: CurrentUser, account: AuthenticatedAccount | undefined) {
  if (!client) return
  isCapturing = !user.staff
  if (!isCapturing) {
    // Drops what was held but leaves the holding itself as it was: an undefined list stays
    // undefined.
    held &&= []
    return
  }
  // The client changes to the user's id first; the event then carries the former anonymous id, so
  // that the two can be joined.
  const { anonymousId } = client.identify(user.userId)
  isIdentified = true
  captureEvent('$identify', {
    $anon_distinct_id: anonymousId,
    $set: {
      email: account?.email || undefined,
      display_name: user.displayName,
      verified: user.verified === true,
      auth_provider: account?.accountId ? authProviderOf(account.accountId) : undefined,
      created_at: isoTime(user.createdAt),
    },
  })
}

/** Joins what this person did on the web site before, under another id. */
export function aliasVisitor(visitorId: string) {
  if (isIdentified) captureEvent('$create_alias', { alias: visitorId })
}

export function resetAnalytics() {
  // Someone who was never identified keeps the same anonymous id.
  if (!isIdentified) return
  client?.forget()
  isIdentified = false
}

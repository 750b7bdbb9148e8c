import { isNative } from '../build.ts'
import { isSignInReturn } from './redaction.ts'
import { normalizeReferralCode, readReferral, storeReferralCode } from './referral.ts'

const COOKIE = 'kestova_acq'
const HAND_OVER = 'kestova_acquisition_bridge'
const KEEP_DAYS = 30
const DAY_SECONDS = 86_400
const LONGEST_VALUE = 120

const keys = ['utm_source', 'utm_medium', 'utm_campaign', 'utm_content', 'utm_term', 'referring_domain', 'ref'] as const

/** How somebody came to Kestova. */
export type Acquisition = Partial<Record<(typeof keys)[number], string>>

interface HandOver {
  acquisition: Acquisition
  /** Who the visitor was on the web site. */
  webId?: string
}

function readQuery(query: string): Acquisition {
  const values = new URLSearchParams(query)
  return Object.fromEntries(
    keys.flatMap((key) => {
      const value = values.get(key)?.trim().slice(0, LONGEST_VALUE)
      return value ? [[key, value]] : []
    }),
  )
}

export function readAcquisitionCookie(): Acquisition {
  const pair = document.cookie.split('; ').find((each) => each.startsWith(`${COOKIE}=`))
  try {
    return readQuery(decodeURIComponent(pair?.slice(COOKIE.length + 1) ?? ''))
  } catch {
    return {}
  }
}

function writeCookie(acquisition: Acquisition) {
  const value = encodeURIComponent(new URLSearchParams(acquisition).toString())
  document.cookie = `${COOKIE}=${value}; Path=/; Max-Age=${KEEP_DAYS * DAY_SECONDS}; SameSite=Lax; Secure`
}

export const setReferralCookie = (code: string) => writeCookie({ ...readAcquisitionCookie(), ref: code })

/** The site that sent the visitor, unless it is this one. */
function referringDomain(referrer: string): Acquisition {
  if (!URL.canParse(referrer)) return {}
  const { hostname } = new URL(referrer)
  const isOwn = hostname === location.hostname || hostname.endsWith(`.${location.hostname}`)
  return isOwn ? {} : { referring_domain: hostname }
}

/** Remembers how the visitor came here the first time. Later visits can only add a referral code. */
export function captureCampaign(address: string, referrer: string) {
  if (isSignInReturn(address)) return
  const url = new URL(address)
  const known = readAcquisitionCookie()
  const { ref, referring_domain: _given, ...campaign } = readQuery(url.search)

  const isInferred = url.pathname.startsWith('/profile/') && url.searchParams.has('ref_inferred')
  const code = known.ref || isInferred ? undefined : normalizeReferralCode(ref)
  const isFirstVisit = Object.keys(known).every((key) => key === 'ref')
  const found = Object.keys(campaign).length > 0 ? campaign : referringDomain(referrer)
  const merged = { ...known, ...(isFirstVisit ? found : {}), ...(code ? { ref: code } : {}) }
  if (JSON.stringify(merged) !== JSON.stringify(known)) writeCookie(merged)
}

/** Reads what the web site adds to the link that ends a desktop sign-in: how the visitor came there, and their id. */
export function takeHandOver(link: string) {
  const query = new URLSearchParams(link.split('?')[1] ?? '')
  const source = query.get('acq')
  const webId = query.get('wid')
  if (!source && !webId) return localStorage.removeItem(HAND_OVER)
  const acquisition = readQuery(source ?? '')
  const record = { acquisition, ...(webId ? { webId } : {}), storedAt: Date.now() }
  localStorage.setItem(HAND_OVER, JSON.stringify(record))
  if (normalizeReferralCode(acquisition.ref) && !readReferral()?.code) storeReferralCode(acquisition.ref ?? '')
}

function readHandOver(): HandOver | undefined {
  try {
    const record = JSON.parse(localStorage.getItem(HAND_OVER) ?? 'null')
    if (Date.now() - record.storedAt <= KEEP_DAYS * DAY_SECONDS * 1000) return { acquisition: {}, ...record }
  } catch {
    // Nobody handed anything over, or it cannot be read.
  }
  localStorage.removeItem(HAND_OVER)
  return undefined
}

export const forgetHandOver = () => localStorage.removeItem(HAND_OVER)

/** Where a new player came from, for the sign-up's event. */
export function readSignUpSource(): HandOver & { bridge: 'desktop_login' | 'web_cookie' | 'none' } {
  const handOver = isNative() ? readHandOver() : undefined
  if (handOver) return { ...handOver, bridge: 'desktop_login' }
  const acquisition = isNative() ? {} : readAcquisitionCookie()
  return { acquisition, bridge: Object.keys(acquisition).length > 0 ? 'web_cookie' : 'none' }
}

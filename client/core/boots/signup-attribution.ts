/*
 * Remembers who brought a visitor and reports it once there is an account. After each navigation a
 * visitor's address is searched for a referral code or a profile, which are stored; for a
 * signed-in player the stored referral is sent to the service instead, and forgotten when that
 * succeeds. In browsers the code also goes into a cookie, and the campaign is captured at the
 * start.
 */
import type { RouteLocationNormalized } from 'vue-router'
import { captureCampaign, setReferralCookie } from '../analytics/acquisition.ts'
import {
  forgetReferral,
  normalizeReferralCode,
  readReferral,
  storeReferralCode,
  storeReferralProfile,
} from '../analytics/referral.ts'
import { attributeSignup, lookupCode } from '../analytics/signup-codes.ts'
import { isNative } from '../build.ts'
import { useAuthenticationStore } from '../session/auth-store.ts'
import type { AppContext } from '../start.ts'
import { passesDisplayNameRules } from '../validators/index.ts'

function keepCode(code: string) {
  storeReferralCode(code)
  if (!isNative()) setReferralCookie(code)
}

export default function signupAttribution({ router }: AppContext) {
  const store = useAuthenticationStore()
  let newestLookup = 0
  let isAttributing = false

  /** A second code replaces the first only when the service knows it. */
  async function noteCode(code: string) {
    // Only the newest call may store its result. If A is looked up as 1 and B as 2, A's late
    // answer finds 2 and is dropped. The number rises before the early returns, so even a return
    // to the known code cancels a lookup under way.
    const number = ++newestLookup
    const known = readReferral()?.code
    if (!known) return keepCode(code)
    if (known === code) return
    // A failed lookup counts as an unknown code, so the stored one stays.
    const found = await lookupCode({ code }).catch(() => undefined)
    if (found && number === newestLookup) keepCode(found.code)
  }

  function noteVisit({ name, params, query }: RouteLocationNormalized) {
    const isProfile = name === 'user-profile'
    // The router gives a text for "?ref=a" but a list for "?ref=a&ref=b". Flattening treats both
    // alike, and the first one counts.
    const code = normalizeReferralCode([query['ref']].flat()[0])
    // On a profile page, an address marked `ref_inferred` doesn't store its code; the profile's
    // name below is still noted.
    if (code && !(isProfile && 'ref_inferred' in query)) void noteCode(code)
    // Routes without this parameter give the text "undefined" here, which `isProfile` keeps from
    // being stored.
    const profile = String(params['displayName'])
    if (isProfile && passesDisplayNameRules(profile)) storeReferralProfile(profile)
  }

  async function attribute() {
    const referral = readReferral()
    // Each navigation calls this, so without the flag a quick change of pages would send the same
    // referral twice.
    if (!referral || isAttributing) return
    isAttributing = true
    try {
      await attributeSignup({
        ...(referral.code ? { code: referral.code } : {}),
        ...(referral.profile ? { referredByDisplayName: referral.profile } : {}),
      })
      // Reached only when the service accepted it; after a failure the referral stays for the next
      // navigation.
      forgetReferral()
    } catch {
      // The next page tries again.
    } finally {
      isAttributing = false
    }
  }

  if (!isNative()) captureCampaign(location.href, document.referrer)
  router.afterEach((to) => {
    // Pages that a signed-in player opens never become a referral.
    if (store.isAuthenticated) void attribute()
    else noteVisit(to)
  })
}

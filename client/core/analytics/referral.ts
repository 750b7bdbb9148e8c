import { readStoredJson, writeStored } from '../stored-values.ts'

const KEY = 'kestova_signup_attribution'
const KEEP_MS = 30 * 86_400_000
const CODE = /^[A-Z0-9_-]{3,20}$/

/** Who is to be thanked for a new player. */
interface Referral {
  code?: string
  /** The player has typed the code, and may still change it. */
  isTyped?: boolean
  /** The display name of the profile that the visitor opened first. */
  profile?: string
}

type StoredReferral = Referral & { storedAt: number }

/** The code as it is kept, or nothing for a text that is none. */
export function normalizeReferralCode(text: string | null | undefined): string | undefined {
  const code = text?.trim().toUpperCase() ?? ''
  return CODE.test(code) ? code : undefined
}

export function readReferral(): StoredReferral | undefined {
  const stored = readStoredJson(KEY) as StoredReferral | undefined
  if (!stored?.storedAt || !(stored.code || stored.profile)) return undefined
  if (Date.now() - stored.storedAt <= KEEP_MS) return stored
  forgetReferral()
  return undefined
}

const write = (referral: StoredReferral) => writeStored(KEY, JSON.stringify(referral))

export function storeReferralCode(text: string, { isTyped = false } = {}) {
  const code = normalizeReferralCode(text)
  if (code) write({ ...readReferral(), code, isTyped, storedAt: Date.now() })
}

export function forgetTypedCode() {
  const { code: _code, isTyped, ...others } = readReferral() ?? { storedAt: 0 }
  if (isTyped) write(others)
}

/** The first profile counts. */
export function storeReferralProfile(profile: string) {
  const stored = readReferral()
  if (!stored?.profile) write({ storedAt: Date.now(), ...stored, profile })
}

export const forgetReferral = () => localStorage.removeItem(KEY)

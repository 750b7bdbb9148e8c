import { api, authJsonConfig } from '../../../core/service/http.ts'

export interface SocialScanQuote {
  /** Whether the service can listen to recordings now. */
  available: boolean
}

/** Asks whether the service would listen to a recording of this length. */
export const getSocialScanQuote = (durationSeconds: number) =>
  api.get<SocialScanQuote>('/api/social-scans/quote', {
    ...authJsonConfig(),
    query: { durationSeconds: Math.max(1, Math.ceil(durationSeconds)) },
  })

import { ask } from '../../../core/service/ask.ts'

/** Asks whether the service would search a recording of this length. */
export const getSocialScanQuote = (durationSeconds: number) =>
  ask(
    'GET /api/social-scans/quote',
    { query: { durationSeconds: Math.max(1, Math.ceil(durationSeconds)) } },
    { needs: {} },
  )

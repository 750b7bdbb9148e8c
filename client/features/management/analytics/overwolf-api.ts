/*
 * Reads the platform's reports from the service: an overview, the table for one key, and the
 * dashboard for a number of days. Each request lists the fields that its answer needs, and all
 * share one failure text.
 */
import { ask } from '../../../core/service/ask.ts'
import { readResult } from '../../../core/service/quiet.ts'
import { RETENTION } from '../api/analytics-api.ts'

export type {
  OverwolfDashboard,
  OverwolfDay,
  OverwolfHeadline,
  OverwolfSnapshot,
} from '../../../../shared/service/management/platform.ts'

const FAILURE = 'Error fetching Overwolf stats:'
/**
 * Names only the date of a figure, which may also be missing as a whole.
 */
const FIGURE = { nothingOr: { date: '' } } as const
/**
 * The days name only their date, because each of their figures can be null. The retention lists
 * aren't named either; `platformRetention` treats a missing list as empty.
 */
const DASHBOARD = {
  configured: false,
  headline: {
    nothingOr: {
      installs: FIGURE,
      uninstalls: FIGURE,
      grossRevenue: FIGURE,
      grossArpdauCents: FIGURE,
      d7: RETENTION,
      d14: RETENTION,
      d30: RETENTION,
    },
  },
  days: [{ date: '' }],
  retention: {},
} as const

/** The platform's reports about the desktop app, as the service has collected them. */
export const overwolfApi = {
  getOverview: () =>
    readResult(
      ask(
        'GET /api/management/overwolf-stats',
        {},
        { needs: { configured: false, headline: {}, endpoints: [{ key: '' }] } },
      ),
      FAILURE,
    ),
  /** Without a date, the latest table. */
  getSnapshot: (key: string, date?: string) =>
    readResult(
      ask(
        'GET /api/management/overwolf-stats/:key',
        { key, query: { date } },
        { needs: { snapshotDate: '', availableDates: [''], rows: [{}] } },
      ),
      FAILURE,
    ),
  // `days` goes into the query, while `getSnapshot` puts its key into the path.
  getDashboard: (days: number) =>
    readResult(ask('GET /api/management/overwolf-stats/dashboard', { query: { days } }, { needs: DASHBOARD }), FAILURE),
}

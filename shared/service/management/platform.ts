import type { CohortsFigure } from './analytics.ts'

/** What the platform's own console says at its top. Money in US dollars. */
export interface OverwolfHeadline {
  readonly netRevenueYesterday?: number | null
  readonly netRevenueYesterdayDate?: string | null
  readonly netRevenueChangePct?: number | null
  readonly netRevenueLast30Days?: number | null
  readonly dailyActiveUsers?: number | null
  /** A moment, as is that of the installs. */
  readonly dailyActiveUsersDate?: string | null
  readonly monthlyActiveUsers?: number | null
  readonly installs?: number | null
  readonly installsDate?: string | null
  readonly arpdauYesterdayCents?: number | null
  readonly arpdauYesterdayDate?: string | null
  readonly netCpmYesterday?: number | null
  readonly netCpmYesterdayDate?: string | null
}

interface OverwolfOverview {
  /** Without the console's key nothing is collected. */
  readonly configured: boolean
  readonly headline: OverwolfHeadline
  readonly endpoints: readonly {
    readonly key: string
    readonly title: string
    readonly group: string
    /** The day of the latest one. */
    readonly snapshotDate: string | null
  }[]
}

/** One of the platform's tables, as it was on a day. */
export interface OverwolfSnapshot {
  readonly snapshotDate: string
  readonly availableDates: readonly string[]
  readonly rowCount: number
  readonly notes?: string | null
  readonly rows: readonly Readonly<Record<string, string | number | boolean | object | null>>[]
}

interface OverwolfFigure {
  readonly value: number
  /** The day that it is for. */
  readonly date: string
  /** Against the same day a week earlier. */
  readonly changePercent?: number | null
}

export interface OverwolfDay {
  readonly date: string
  readonly installs: number | null
  readonly uninstalls: number | null
  readonly grossRevenue: number | null
  readonly grossArpdauCents: number | null
  /** Installs without those that were removed again. */
  readonly installBase: number | null
  readonly dau: number | null
  /** Of the calendar month so far. */
  readonly mau: number | null
}

export interface OverwolfCohort {
  readonly cohortDate: string
  readonly percent: number
}

export interface OverwolfDashboard {
  readonly configured: boolean
  readonly headline: {
    readonly installs: OverwolfFigure | null
    readonly uninstalls: OverwolfFigure | null
    readonly grossRevenue: OverwolfFigure | null
    readonly grossArpdauCents: OverwolfFigure | null
    readonly dau: Pick<OverwolfFigure, 'value' | 'changePercent'> | null
    readonly mau: Pick<OverwolfFigure, 'value'> | null
    readonly d7: CohortsFigure | null
    readonly d14: CohortsFigure | null
    readonly d30: CohortsFigure | null
  } | null
  readonly days: readonly OverwolfDay[]
  /** By the day, the week and the month. */
  readonly retention: Readonly<Record<'d7' | 'd14' | 'd30', readonly OverwolfCohort[]>>
}

/** What the game platform reports of the desktop app, as the service has collected it. */
export interface PlatformCalls {
  'GET /api/management/overwolf-stats': { answer: OverwolfOverview }
  /** The latest one, unless a day is given. */
  'GET /api/management/overwolf-stats/:key': { query: { date?: string | undefined }; answer: OverwolfSnapshot }
  'GET /api/management/overwolf-stats/dashboard': { query: { days: number }; answer: OverwolfDashboard }
}

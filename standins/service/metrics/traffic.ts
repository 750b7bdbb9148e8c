const RECENT = 500
const PARTIAL_CONTENT = 206

export type Traffic = ReturnType<typeof createTraffic>

/** Counts the answers of the service since it started. */
export function createTraffic() {
  let [requests, serverErrors] = [0, 0]
  /** The times of the latest answers, in milliseconds. */
  let recent: number[] = []

  return {
    note(status: number, ms: number) {
      requests += 1
      if (status >= 500) serverErrors += 1
      // Parts of videos don't count, because players load them only as fast as they play.
      if (status !== PARTIAL_CONTENT) recent = [...recent, ms].slice(-RECENT)
    },
    figures: () => ({
      requests,
      serverErrors,
      errorRatePercent: requests > 0 ? (serverErrors / requests) * 100 : 0,
      averageMs: recent.reduce((sum, ms) => sum + ms, 0) / Math.max(1, recent.length),
      slowestMs: Math.max(0, ...recent),
    }),
  }
}

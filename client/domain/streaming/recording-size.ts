const USUAL_KBPS = 6000
const GIGABYTE = 1e9

/** Disk space that an hour of recording takes, in gigabytes. */
export const recordingGbPerHour = (kbps = USUAL_KBPS) => Math.round(((kbps * 3600) / 8 / 1e6) * 10) / 10

export function formatGigabytes(bytes: number, locale: string): string {
  const digits = bytes >= 10 * GIGABYTE ? 0 : 1
  const options = { minimumFractionDigits: digits, maximumFractionDigits: digits }
  return new Intl.NumberFormat(locale, { style: 'unit', unit: 'gigabyte', ...options }).format(bytes / GIGABYTE)
}

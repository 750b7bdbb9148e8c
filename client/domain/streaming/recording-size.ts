const USUAL_KBPS = 6000
const MEGABYTE = 1e6
const GIGABYTE = 1e9

/** Disk space that an hour of recording takes, in gigabytes. */
export const recordingGbPerHour = (kbps = USUAL_KBPS) => Math.round(((kbps * 3600) / 8 / 1e6) * 10) / 10

/** "2.3 GB", "12 GB"; in megabytes what would be "0.0 GB". */
export function formatGigabytes(bytes: number, locale: string): string {
  const isSmall = bytes < GIGABYTE / 10
  const [size, unit] = isSmall ? [bytes / MEGABYTE, 'megabyte'] : [bytes / GIGABYTE, 'gigabyte']
  const digits = isSmall || size >= 10 ? 0 : 1
  const options = { minimumFractionDigits: digits, maximumFractionDigits: digits }
  return new Intl.NumberFormat(locale, { style: 'unit', unit, ...options }).format(size)
}

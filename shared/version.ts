/** The one number of client and host. The service may ask for a newer one, and the release feed offer it. */
export { version as ownVersion } from '../package.json'

const partsOf = (version: string) => version.split('.').map((part) => Number.parseInt(part, 10) || 0)

/** Compares dotted release numbers, so that 1.10 is newer than 1.9. Missing and unreadable parts count as 0. */
export function isNewerVersion(version: string, than: string): boolean {
  const [parts, others] = [partsOf(version), partsOf(than)]
  const difference = Array.from({ length: Math.max(parts.length, others.length) })
    .map((_, index) => (parts[index] ?? 0) - (others[index] ?? 0))
    .find((each) => each !== 0)
  return difference !== undefined && difference > 0
}

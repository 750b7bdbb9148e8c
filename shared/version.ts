/** Compares dotted release numbers part by part, so that 1.10 is newer than 1.9. Missing parts count as 0. */
export function isNewerVersion(version: string, than: string): boolean {
  const [parts, others] = [version, than].map((text) => text.split('.').map((part) => Number.parseInt(part, 10) || 0))
  if (!parts || !others) return false
  for (let index = 0; index < Math.max(parts.length, others.length); index += 1) {
    const difference = (parts[index] ?? 0) - (others[index] ?? 0)
    if (difference !== 0) return difference > 0
  }
  return false
}

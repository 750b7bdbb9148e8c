/**
 * Converts seconds to the text of a time field and back, by way of digits between colons.
 */
const PART = /^\d+(\.\d+)?$/

/** "1:05.5" */
export function formatTimeField(seconds: number): string {
  const tenths = Math.max(0, Math.round(seconds * 10))
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, '0')}`
}

/** Reads "65.5", "1:05.5" and "1:02:03"; undefined for anything else. */
export function parseTimeField(text: string): number | undefined {
  const parts = text.trim().split(':')
  const isTime =
    parts.length <= 3 &&
    parts.every((part, at) => {
      // Only the last part may have decimals, and only the first may reach 60: "75" is read,
      // "1:75" is not.
      const isLast = at === parts.length - 1
      return PART.test(part) && (isLast || !part.includes('.')) && (at === 0 || Number(part) < 60)
    })
  // "1:02:03" becomes 1, then 62, then 3723.
  return isTime ? parts.reduce((total, part) => total * 60 + Number(part), 0) : undefined
}

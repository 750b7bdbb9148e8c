/** What comes from the page may be anything; the library sees the types that it expects. */
export const text = (value: unknown): string => (value === undefined || value === null ? '' : String(value))
export const optionalText = (value: unknown) => (value === undefined || value === null ? undefined : String(value))
export const number = (value: unknown): number => (Number.isFinite(value) ? (value as number) : Number.NaN)

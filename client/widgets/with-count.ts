/**
 * The name of a button that shows a number. Screen readers read the name instead of the content, so it must contain the
 * number.
 */
export const withCount = (name: string, count: number | null | undefined) => (count ? `${name}: ${count}` : name)

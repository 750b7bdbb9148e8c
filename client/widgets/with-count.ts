/** Names a button that shows a number: its name hides that number from screen readers. */
export const withCount = (name: string, count: number | null | undefined) => (count ? `${name}: ${count}` : name)

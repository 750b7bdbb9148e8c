/** Younger players may not have an account. */
export const MINIMUM_AGE_YEARS = 13
export const ADULT_YEARS = 18

const DAY_MS = 86_400_000

/** In whole years. Counted from tomorrow, because it may be tomorrow already where the player lives. */
export function ageOn(now: number, birthDate: string): number {
  const today = new Date(now + DAY_MS).toISOString()
  const years = Number(today.slice(0, 4)) - Number(birthDate.slice(0, 4))
  return today.slice(5, 10) < birthDate.slice(5, 10) ? years - 1 : years
}

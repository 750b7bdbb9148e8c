/*
 * Decides from a birth date whether a player is younger than thirteen today, for one date or
 * reactively for the current player.
 */
import { computed } from 'vue'
import { readDay, today } from '../time/day.ts'
import { useAuthenticationStore } from './auth-store.ts'

export const MINIMUM_AGE_YEARS = 13

/** Between two days, as in "2013-06-15". */
export function completedYears(born: string, now: string): number {
  // Month and day compare as text: from "2013-06-15" to "2026-06-14", "06-14" is smaller, so 13
  // becomes 12.
  const hadBirthday = now.slice(5) >= born.slice(5)
  return Number(now.slice(0, 4)) - Number(born.slice(0, 4)) - (hadBirthday ? 0 : 1)
}

/** A missing or unreadable birth date makes nobody a minor. */
export function isMinor(birthDate: string | null | undefined): boolean {
  const born = readDay(birthDate?.slice(0, 10) ?? '')
  return born !== undefined && completedYears(born, today()) < MINIMUM_AGE_YEARS
}

export function useIsMinor() {
  const store = useAuthenticationStore()
  return computed(() => isMinor(store.currentUser?.birthDate))
}

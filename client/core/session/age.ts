import { computed } from 'vue'
import { useAuthenticationStore } from './auth-store.ts'

export const MINIMUM_AGE_YEARS = 13

export function completedYears(born: Date, today: Date): number {
  const hadBirthday =
    today.getMonth() > born.getMonth() || (today.getMonth() === born.getMonth() && today.getDate() >= born.getDate())
  return today.getFullYear() - born.getFullYear() - (hadBirthday ? 0 : 1)
}

/** The birth date is a calendar date; a missing or unreadable one makes nobody a minor. */
export function isMinor(birthDate: string | null | undefined): boolean {
  const born = new Date(`${birthDate?.slice(0, 10)}T00:00`)
  return !Number.isNaN(born.getTime()) && completedYears(born, new Date()) < MINIMUM_AGE_YEARS
}

export function useIsMinor() {
  const store = useAuthenticationStore()
  return computed(() => isMinor(store.currentUser?.birthDate))
}

import { computed } from 'vue'
import { useAuthenticationStore } from './session/auth-store.ts'

const AGE_LIMIT = 13

/** The birth date is a calendar date; a missing or unreadable one makes nobody a minor. */
export function isMinor(birthDate: string | null | undefined): boolean {
  const born = new Date(`${birthDate?.slice(0, 10)}T00:00`)
  if (Number.isNaN(born.getTime())) return false
  const today = new Date()
  const hadBirthday =
    today.getMonth() > born.getMonth() || (today.getMonth() === born.getMonth() && today.getDate() >= born.getDate())
  return today.getFullYear() - born.getFullYear() - (hadBirthday ? 0 : 1) < AGE_LIMIT
}

export function useIsMinor() {
  const store = useAuthenticationStore()
  return computed(() => isMinor(store.currentUser?.birthDate))
}

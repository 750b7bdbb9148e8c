import { ref } from 'vue'
import { httpStatusOf } from './http.ts'

export const managementAccessFailure = (error: unknown) => (httpStatusOf(error) === 403 ? 'forbidden' : 'unavailable')

const hasAccess = ref(false)
let newestCheck = 0

/** Whether this user may open the management console; only the newest check decides. */
export function useManagementAccess(check: () => Promise<unknown>) {
  return {
    hasManagementAccess: hasAccess,
    async refresh() {
      const number = ++newestCheck
      const outcome = await check().then(() => 'granted' as const, managementAccessFailure)
      if (number === newestCheck && outcome !== 'unavailable') hasAccess.value = outcome === 'granted'
      return outcome
    },
  }
}

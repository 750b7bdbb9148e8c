import { readonly, ref } from 'vue'
import type { ManagementAccess } from '../../../shared/service/management/index.ts'
import { ask } from './ask.ts'
import { failureText, httpStatusOf } from './http.ts'

export type ManagementAnswer =
  | { readonly status: 'granted'; readonly access: ManagementAccess }
  | { readonly status: 'forbidden' | 'unavailable' }

/** Asks whether this player may open the management console, and as what. Never fails. */
export async function resolveMgmtAccess(): Promise<ManagementAnswer> {
  try {
    const access = await ask('GET /api/management', {}, { needs: { nothingOr: { role: '' } } })
    return access ? { status: 'granted', access } : { status: 'forbidden' }
  } catch (error) {
    if (httpStatusOf(error) === 403) return { status: 'forbidden' }
    console.error('Could not validate management access:', failureText(error))
    return { status: 'unavailable' }
  }
}

/** The access itself, or nothing for those who have none. */
export async function validateMgmtAccess(): Promise<ManagementAccess | undefined> {
  const answer = await resolveMgmtAccess()
  return answer.status === 'granted' ? answer.access : undefined
}

const hasAccess = ref(false)
let newestCheck = 0

/** Whether to offer the management console. While the service can't be reached, what it said last holds. */
export const useManagementAccess = () => ({
  hasManagementAccess: readonly(hasAccess),
  async recheck(isSignedIn: boolean) {
    const number = ++newestCheck
    if (!isSignedIn) {
      hasAccess.value = false
      return
    }
    const { status } = await resolveMgmtAccess()
    if (number === newestCheck && status !== 'unavailable') hasAccess.value = status === 'granted'
  },
})

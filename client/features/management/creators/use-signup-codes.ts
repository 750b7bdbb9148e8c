/*
 * Presents the signup codes as a numbered list, although each read fetches all of them and cuts
 * the wanted page out.
 */
import { useNumberedList } from '../../../core/service/numbered-list.ts'
import { readResult } from '../../../core/service/quiet.ts'
import type { SignupCode } from '../api/creators-api.ts'
import { toPage } from '../api/items-page.ts'
import { useManagementApi } from '../api/management-api.ts'

/** The codes, of which the service always names all. */
export function useSignupCodes() {
  const { listSignupCodes } = useManagementApi()
  const readPage = async (page: number, size: number) => {
    const codes = await listSignupCodes()
    // Pages count from 0: of 25 codes with a size of 10, page 2 gets the indexes 20 to 24. A page
    // past the end is empty, but the total stays 25.
    return toPage({ items: codes.slice(page * size, (page + 1) * size), total: codes.length }, page, size)
  }
  return useNumberedList<SignupCode>({
    read: (page, size) => readResult(readPage(page, size), 'Failed to list signup codes:'),
  })
}
export type SignupCodes = ReturnType<typeof useSignupCodes>

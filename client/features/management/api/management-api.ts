import { resolveMgmtAccess, validateMgmtAccess } from '../../../core/service/management-access.ts'
import { analyticsApi } from './analytics-api.ts'
import { catalogueApi } from './catalogue-api.ts'
import { clipsApi } from './clips-api.ts'
import { creatorsApi } from './creators-api.ts'
import { gamesApi } from './games-api.ts'
import { publishingApi } from './publishing-api.ts'
import { usersApi } from './users-api.ts'

const managementApi = {
  resolveMgmtAccess,
  validateMgmtAccess,
  ...usersApi,
  ...clipsApi,
  ...catalogueApi,
  ...gamesApi,
  ...creatorsApi,
  ...publishingApi,
  ...analyticsApi,
}

/**
 * The service's calls for staff. Calls that only read return a result with a status. All others reject, and the caller
 * tells the user what went wrong.
 */
export const useManagementApi = () => managementApi

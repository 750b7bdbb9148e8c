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
 * What staff may ask of the service. What a section only shows answers whether it came; all else rejects, and who made
 * the call says what went wrong.
 */
export const useManagementApi = () => managementApi

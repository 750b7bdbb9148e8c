import { api, authJsonConfig, path } from '../../core/service/http.ts'

export interface BlockedUser {
  readonly userId: string
  readonly displayName: string
  readonly profilePictureLink: string | null
  readonly blockedAt: string
}

export const useBlockApi = () => ({
  block: (userId: string) => api.post<void>(path`/api/users/${userId}/block`, undefined, authJsonConfig()),
  unblock: (userId: string) => api.delete<void>(path`/api/users/${userId}/block`, authJsonConfig()),
  listBlocked: () => api.get<readonly BlockedUser[]>('/api/users/me/blocked', authJsonConfig()),
})

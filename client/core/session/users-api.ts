import { api, authJsonConfig, failureText, path } from '../service/http.ts'
import type { CurrentUser } from './account.ts'

export type StreamerAnswer = 'ACCEPTED' | 'SNOOZED' | 'DECLINED'

export function useUsersApi() {
  return {
    async attemptAuthenticatedRequest(): Promise<boolean> {
      try {
        await api.get('/api/users/authenticated', authJsonConfig())
        return true
      } catch {
        return false
      }
    },

    async sendDesktopDownloadEmail(): Promise<void> {
      await api.post('/api/users/me/desktop-download-email', {}, authJsonConfig())
    },

    /** Fails with 404 while the account has no player. */
    async getAuthenticatedUser(): Promise<CurrentUser> {
      const user = await api.get<CurrentUser | undefined>('/api/users/authorized', authJsonConfig())
      if (!user?.userId) throw new Error('The service named no player')
      return user
    },

    async updateUserLocale(locale: string): Promise<void> {
      await api.patch('/api/users/me/locale', { locale }, authJsonConfig())
    },

    updateUser: (userId: string, changes: Partial<CurrentUser>) =>
      api.patch<CurrentUser>(path`/api/users/${userId}`, changes, authJsonConfig()),

    async createUser(record: Readonly<Record<string, unknown>>): Promise<CurrentUser> {
      try {
        return await api.post<CurrentUser>('/api/users', record, authJsonConfig())
      } catch (error) {
        console.error('Failed to create user:', failureText(error))
        throw error
      }
    },

    /** Keeps what the player says when asked about recording their streams. */
    answerStreamerPrompt: (userId: string, answer: StreamerAnswer) =>
      api.patch<CurrentUser>(path`/api/users/${userId}/streamer-prompt`, { answer }, authJsonConfig()),

    async deleteAccount(userId: string): Promise<boolean> {
      try {
        await api.delete(path`/api/users/${userId}`, authJsonConfig())
        return true
      } catch (error) {
        console.error('Failed to delete user account', failureText(error))
        return false
      }
    },

    /** True when the name is taken; an unreachable service never blocks the form. */
    async userDisplayNameExists(displayName: string): Promise<boolean> {
      try {
        return await api.get<boolean>(path`/api/users/exists/${displayName}`)
      } catch (error) {
        console.error('Failed to check if display name exists', failureText(error))
        return false
      }
    },
  }
}

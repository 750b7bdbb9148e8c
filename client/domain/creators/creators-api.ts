import { api, authJsonConfig, httpStatusOf } from '../../core/service/http.ts'

export type CreatorDashboard = Readonly<Record<string, unknown>>

export const useCreatorsApi = () => ({
  getMyStatus: () => api.get('/api/creators/me', authJsonConfig()),
  apply: (application: Readonly<Record<string, unknown>>) =>
    api.post('/api/creators/applications', application, authJsonConfig()),
  join: () => api.post('/api/creators/join', {}, authJsonConfig()),

  /** Nothing for a player who is no creator. */
  async getMyDashboard(): Promise<CreatorDashboard | undefined> {
    try {
      return await api.get<CreatorDashboard>('/api/creators/me/dashboard', authJsonConfig())
    } catch (error) {
      if (httpStatusOf(error) === 404) return undefined
      throw error
    }
  },
})

import { api, path } from './http.ts'
import { logged } from './quiet.ts'

export type AppConfigKey = 'PROMO_MESSAGE' | 'GAME_JAM_ACTIVE' | 'FRONTEND_VERSION' | 'DESKTOP_MIN_VERSION'

export interface AppConfigEntry {
  value?: string | null
}

export const getAppConfigData = (key: AppConfigKey) =>
  logged(api.get<AppConfigEntry>(path`/api/config/${key}`), 'Failed to fetch app config data:')

export const getFeatureFlags = () => api.get<Readonly<Record<string, unknown>>>('/api/config/features')

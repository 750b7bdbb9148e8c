import { api, failureText, path } from './http.ts'

export type AppConfigKey = 'PROMO_MESSAGE' | 'GAME_JAM_ACTIVE' | 'FRONTEND_VERSION' | 'DESKTOP_MIN_VERSION'

export interface AppConfigEntry {
  value?: string | null
}

export async function getAppConfigData(key: AppConfigKey): Promise<AppConfigEntry> {
  try {
    return await api.get<AppConfigEntry>(path`/api/config/${key}`)
  } catch (error) {
    console.error('Failed to fetch app config data:', failureText(error))
    throw error
  }
}

export const getFeatureFlags = () => api.get<Readonly<Record<string, unknown>>>('/api/config/features')

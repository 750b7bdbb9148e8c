import { api, authJsonConfig, longTimeoutApi, path } from '../../../core/service/http.ts'
import { logged } from '../../../core/service/quiet.ts'
import { createSpacedQueue } from '../../../core/service/spaced-queue.ts'
import type { ProfileTheme } from './theme.ts'

const CHANGE_GAP_MS = 250
const inTurn = createSpacedQueue(CHANGE_GAP_MS)

export interface ThemeWish {
  readonly colorMode: 'LIGHT' | 'DARK'
  readonly notes?: string
  /** A game that the theme takes after. */
  readonly externalGameId?: string
}

/** The theme of the signed-in player's profile. Every call fails with what the service said. */
export const profileThemeApi = {
  update: (userId: string, changes: ProfileTheme) =>
    inTurn(() => api.patch<ProfileTheme>(path`/api/users/${userId}/profile/theme`, changes, authJsonConfig())),
  generate: (userId: string, wish: ThemeWish) =>
    logged(
      longTimeoutApi.post<ProfileTheme>(path`/api/users/${userId}/profile/theme/generate`, wish, authJsonConfig()),
      'Error generating profile theme:',
    ),
}

import type { NewPlayer, PlayerChanges, StreamerAnswer } from '../../../shared/service/account.ts'
import { ask } from '../service/ask.ts'
import { isDone, logged, quietly } from '../service/quiet.ts'

export type { StreamerAnswer } from '../../../shared/service/account.ts'

const CURRENT_USER = { userId: '' } as const

/** What answers yes or no says no when it fails; everything else fails with what the service said. */
export const useUsersApi = () => ({
  attemptAuthenticatedRequest: () =>
    ask('GET /api/users/authenticated', {}).then(
      () => true,
      () => false,
    ),
  sendDesktopDownloadEmail: () => ask('POST /api/users/me/desktop-download-email', {}),
  /** Fails with 404 while the account has no player. */
  getAuthenticatedUser: () => ask('GET /api/users/authorized', {}, { needs: CURRENT_USER }),
  updateUserLocale: (locale: string) => ask('PATCH /api/users/me/locale', { body: { locale } }),
  updateUser: (userId: string, changes: PlayerChanges) =>
    ask('PATCH /api/users/:userId', { userId, body: changes }, { needs: CURRENT_USER }),
  createUser: (player: NewPlayer) =>
    logged(ask('POST /api/users', { body: player }, { needs: CURRENT_USER }), 'Failed to create user:'),
  /** Keeps what the player says when asked about recording their streams. */
  answerStreamerPrompt: (userId: string, answer: StreamerAnswer) =>
    ask('PATCH /api/users/:userId/streamer-prompt', { userId, body: { answer } }, { needs: CURRENT_USER }),
  deleteAccount: (userId: string) =>
    isDone(ask('DELETE /api/users/:userId', { userId }), 'Failed to delete user account'),
  /** True when the name is taken; an unreachable service never blocks the form. */
  userDisplayNameExists: (displayName: string) =>
    quietly(
      ask('GET /api/users/exists/:displayName', { displayName }, { asGuest: true, needs: false }),
      'Failed to check if display name exists',
      () => false,
    ),
})

/*
 * Reads a player's profile and what belongs to it, and changes the favourite game, the pictures
 * and the tag. A profile is first found by display name; the other calls go by the user id. Reads
 * say through `needs` what their answer has to hold, while the changes ask for nothing.
 */
import type { NewTag } from '../../../shared/service/profiles.ts'
import { ask } from '../../core/service/ask.ts'
import { LONG_TIMEOUT_MS } from '../../core/service/http.ts'
import { findResult, logged, untilGone } from '../../core/service/quiet.ts'
import { GAME, PERSON } from '../../core/service/record-needs.ts'

/** The pictures at the top of a profile, by their paths. */
export type ProfilePicture = 'profile-picture' | 'banner'

/** `findProfile` tells a missing player from a failure; every other call fails with what the service said. */
export const useProfilesApi = () => ({
  // The only call made through `findResult` in place of `logged`, so its callers get a result to
  // look into and must handle a player who isn't there.
  findProfile: (displayName: string) =>
    findResult(
      ask('GET /api/users/by-displayname/:name/profile', { name: displayName }, { needs: PERSON }),
      'Error fetching user:',
    ),
  getProfile: (userId: string) =>
    logged(ask('GET /api/users/:userId/profile', { userId }, { needs: PERSON }), 'Error refreshing user:'),
  /** Nothing when the player plays nothing. */
  getNowPlaying: (userId: string) =>
    logged(
      ask('GET /api/users/:userId/now-playing', { userId }, { needs: { nothingOr: { gameName: '' } } }),
      'Error fetching now playing:',
    ),
  /** Games of which the service knows that the player owns them. */
  getVerifiedGames: (userId: string) =>
    logged(
      ask('GET /api/users/:userId/verified-games', { userId }, { needs: [{ game: GAME }] }),
      'Error loading verified games:',
    ),
  // Takes the game's external id, which goes out in the body; clearing is a DELETE on the same
  // path and needs no id.
  setFavoriteGame: (userId: string, externalGameId: string) =>
    logged(
      ask('PATCH /api/users/:userId/favorite-game', { userId, body: { externalGameId } }),
      'Error setting favorite game:',
    ),
  clearFavoriteGame: (userId: string) =>
    logged(ask('DELETE /api/users/:userId/favorite-game', { userId }), 'Error removing favorite game:'),
  // `picture` is the last part of the path as well as a word in the message, so a new kind of
  // picture must be named as the service names its path. The type is copied because a `File`
  // doesn't inherit it from the blob.
  uploadPicture: (userId: string, picture: ProfilePicture, image: Blob, fileName: string) =>
    logged(
      ask(
        `PATCH /api/users/:userId/${picture}`,
        { userId, form: { file: new File([image], fileName, { type: image.type }) } },
        { timeoutMs: LONG_TIMEOUT_MS },
      ),
      `Error uploading ${picture}:`,
    ),
  removePicture: (userId: string, picture: ProfilePicture) =>
    logged(ask(`DELETE /api/users/:userId/${picture}`, { userId }), `Error removing ${picture}:`),
  setTag: (userId: string, tag: NewTag) =>
    logged(ask('PATCH /api/users/:userId/tag', { userId, body: tag }), 'Error setting the tag:'),
  // Goes through `untilGone`, unlike the removal of a picture or of the favourite game, which are
  // sent directly.
  removeTag: (userId: string) =>
    logged(
      untilGone(() => ask('DELETE /api/users/:userId/tag', { userId })),
      'Error removing the tag:',
    ),
})

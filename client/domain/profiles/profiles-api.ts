import {
  api,
  authJsonConfig,
  authMultipartConfig,
  longTimeoutApi,
  optionalAuthJsonConfig,
  path,
} from '../../core/service/http.ts'
import { findResult, isGone, logged } from '../../core/service/quiet.ts'
import type { Game } from '../games/game.ts'
import type { NowPlaying, Profile, UserTag } from './profile.ts'

/** The pictures at the top of a profile, by their paths. */
export type ProfilePicture = 'profile-picture' | 'banner'

/** Reads tell a missing player from a failure; changes fail with what the service said. */
export const useProfilesApi = () => ({
  findProfile: (displayName: string) =>
    findResult(
      api.get<Profile>(path`/api/users/by-displayname/${displayName}/profile`, optionalAuthJsonConfig()),
      'Error fetching user:',
    ),
  getProfile: (userId: string) => api.get<Profile>(path`/api/users/${userId}/profile`, optionalAuthJsonConfig()),
  /** Nothing when the player plays nothing. */
  getNowPlaying: (userId: string) =>
    api.get<NowPlaying | undefined>(path`/api/users/${userId}/now-playing`, optionalAuthJsonConfig()),
  /** Games of which the service knows that the player owns them. */
  getVerifiedGames: (userId: string) =>
    logged(
      api.get<readonly { readonly game: Game }[]>(path`/api/users/${userId}/verified-games`, optionalAuthJsonConfig()),
      'Error loading verified games:',
    ),
  updateProfile: (userId: string, changes: Partial<Profile>) =>
    api.patch<Profile>(path`/api/users/${userId}`, changes, authJsonConfig()),
  setFavoriteGame: (userId: string, externalGameId: string) =>
    api.patch(path`/api/users/${userId}/favorite-game`, { externalGameId }, authJsonConfig()),
  clearFavoriteGame: (userId: string) => api.delete(path`/api/users/${userId}/favorite-game`, authJsonConfig()),
  uploadPicture(userId: string, picture: ProfilePicture, file: Blob, fileName: string) {
    const form = new FormData()
    form.append('file', file, fileName)
    return longTimeoutApi.patch(path`/api/users/${userId}/${picture}`, form, authMultipartConfig())
  },
  removePicture: (userId: string, picture: ProfilePicture) =>
    api.delete(path`/api/users/${userId}/${picture}`, authJsonConfig()),
  setTag: (userId: string, tag: Omit<UserTag, 'userTagId'>) =>
    api.patch(path`/api/users/${userId}/tag`, tag, authJsonConfig()),
  removeTag: (userId: string) =>
    isGone(api.delete(path`/api/users/${userId}/tag`, authJsonConfig()), 'Error removing the tag:'),
})

import { promiseTimeout } from '@vueuse/core'
import {
  api,
  authJsonConfig,
  failureText,
  httpStatusOf,
  isRateLimited,
  path,
  withRequestKey,
} from '../../core/service/http.ts'
import { findResult, isDone, isGone, orNull, quietly, retryOnceWhenLost } from '../../core/service/quiet.ts'
import type { StorageUse } from '../captures/formats.ts'
import type { CloudClip, SharedClip } from './cloud-clip.ts'
import { cloudLibraryErrorStatus, type CloudPostFailure } from './cloud-limits.ts'

const BASE = '/api/cloud-clips'
const FILMSTRIP_WAITS_MS = [0, 1500, 2500, 4000, 6000]
const FILMSTRIP_REFUSALS = new Set([401, 403, 404])

export interface CloudLibraryFilters {
  game?: string | undefined
  sort?: 'newest' | 'oldest' | 'game' | 'size' | 'duration' | undefined
  ugc?: string | undefined
  render?: boolean | undefined
  media?: 'IMAGE' | 'VIDEO' | undefined
  search?: string | undefined
}

export interface CloudAllowance extends StorageUse {
  ownedUsed: number
  receivedUsed: number
}

export interface GameCount {
  name: string
  count: number
}

export interface ExperienceCount {
  gameName: string
  ugc: NonNullable<CloudClip['ugc']>
  count: number
}

export type KindCounts = Readonly<Record<'screenshots' | 'clips' | 'renders', number>>
export type CloudTrimFailure = 'bad-range' | 'not-ready' | 'out-of-storage' | 'not-yours' | 'too-many' | 'error'
export type CloudTrim = { status: 'accepted'; clip: CloudClip } | { status: CloudTrimFailure }
export type CloudPost = { status: 'ok'; post: unknown } | { status: CloudPostFailure }

const trimFailures: Readonly<Record<number, CloudTrimFailure>> = {
  400: 'bad-range',
  409: 'not-ready',
  507: 'out-of-storage',
  403: 'not-yours',
}

/** The service makes one post for each `requestKey`, however often it is asked. */
function posted(route: string, body: object, requestKey: string, failure: string): Promise<CloudPost> {
  const options = withRequestKey(authJsonConfig(), requestKey)
  return quietly(
    retryOnceWhenLost(() => api.post(route, body, options)).then((post) => ({ status: 'ok' as const, post })),
    failure,
    (error) => ({ status: cloudLibraryErrorStatus(error) }),
  )
}

const counts = <Count>(kind: string, render?: boolean, media?: 'IMAGE' | 'VIDEO') =>
  api.get<Count[]>(`${BASE}/me/${kind}`, { ...authJsonConfig(), query: { render, media } })

async function askForFilmstrip(id: string): Promise<{ url?: string | undefined; isFinal: boolean }> {
  try {
    const { filmstripUrl } = await api.post<Pick<CloudClip, 'filmstripUrl'>>(
      path`/api/cloud-clips/${id}/filmstrip`,
      undefined,
      authJsonConfig(),
    )
    return { url: filmstripUrl, isFinal: Boolean(filmstripUrl) }
  } catch (error) {
    if (FILMSTRIP_REFUSALS.has(httpStatusOf(error) ?? 0)) {
      console.error('Failed to fetch a cloud clip filmstrip:', failureText(error))
      return { isFinal: true }
    }
    if (!isRateLimited(error)) console.warn('Retrying a cloud clip filmstrip after a failed ask:', failureText(error))
    return { isFinal: false }
  }
}

/** The player's clips on the service. No call fails: each answers a value, or null, false or a status. */
export function useCloudClipApi() {
  return {
    library: (page: number, size: number, filters: CloudLibraryFilters = {}) =>
      orNull(
        api.get<CloudClip[]>(BASE, { ...authJsonConfig(), query: { page, size, ...filters } }),
        'Failed to load the cloud clip library:',
      ),
    /** Of all clips, unless told of which. */
    libraryGames: (render?: boolean, media?: 'IMAGE' | 'VIDEO') =>
      orNull(counts<GameCount>('games', render, media), 'Failed to load the cloud clip game counts:'),
    libraryUgc: (render: boolean, media?: 'IMAGE' | 'VIDEO') =>
      orNull(counts<ExperienceCount>('ugc', render, media), 'Failed to load the cloud clip experience counts:'),
    libraryKinds: () =>
      orNull(api.get<KindCounts>(`${BASE}/me/kinds`, authJsonConfig()), 'Failed to load the cloud clip kind counts:'),
    get: (id: string) =>
      orNull(api.get<CloudClip>(path`/api/cloud-clips/${id}`, authJsonConfig()), 'Failed to load a cloud clip:'),
    /** Tells a clip that is gone from an answer that did not come. */
    find: (id: string) =>
      findResult(api.get<CloudClip>(path`/api/cloud-clips/${id}`, authJsonConfig()), 'Failed to load a cloud clip:'),
    allowance: () =>
      orNull(
        api.get<CloudAllowance>(`${BASE}/me/allowance`, authJsonConfig()),
        'Failed to load the cloud clip allowance:',
      ),

    /** Waits while the service makes the strip, for as long as the caller still wants it. */
    async filmstripWhenReady(id: string, stillWanted: () => boolean): Promise<string | null> {
      for (const waitMs of FILMSTRIP_WAITS_MS) {
        if (!stillWanted()) return null
        if (waitMs > 0) {
          await promiseTimeout(waitMs)
          if (!stillWanted()) return null
        }
        const { url, isFinal } = await askForFilmstrip(id)
        if (isFinal) return url ?? null
      }
      return null
    },

    setPinned: (id: string, pinned: boolean) =>
      orNull(
        api.patch<CloudClip>(path`/api/cloud-clips/${id}/pin`, { pinned }, authJsonConfig()),
        'Failed to change the pinned state of a cloud clip:',
      ),
    setTitle: (id: string, title: string) =>
      orNull(
        api.patch<CloudClip>(path`/api/cloud-clips/${id}/title`, { title }, authJsonConfig()),
        'Failed to rename a cloud clip:',
      ),
    remove: (id: string) =>
      isGone(api.delete(path`/api/cloud-clips/${id}`, authJsonConfig()), 'Failed to delete a cloud clip:'),

    publishAsPost: (id: string, body: object, requestKey: string) =>
      posted(path`/api/posts/clip/library/${id}`, body, requestKey, 'Failed to publish a cloud clip as a post:'),
    /** The clips stand in the post in the order of their ids. */
    publishClipsAsPost: (cloudClipIds: readonly string[], body: object, requestKey: string) =>
      posted(
        '/api/posts/clip/library',
        { ...body, cloudClipIds },
        requestKey,
        'Failed to publish cloud clips as a post:',
      ),

    /**
     * The part becomes a clip of its own, which is still being made when the answer comes. Tries with the same
     * `requestKey` make one.
     */
    trim: (id: string, startSeconds: number, endSeconds: number, requestKey: string): Promise<CloudTrim> => {
      const options = withRequestKey(authJsonConfig(), requestKey)
      const part = { startSeconds, endSeconds }
      return quietly(
        retryOnceWhenLost(() => api.post<CloudClip>(path`/api/cloud-clips/${id}/trim`, part, options)).then((clip) => ({
          status: 'accepted' as const,
          clip,
        })),
        'Failed to trim a cloud clip:',
        (error) => ({
          status: isRateLimited(error) ? 'too-many' : (trimFailures[httpStatusOf(error) ?? 0] ?? 'error'),
        }),
      )
    },

    createShareLink: (id: string) =>
      orNull(
        api
          .post<{ shareToken: string }>(path`/api/cloud-clips/${id}/share-link`, {}, authJsonConfig())
          .then(({ shareToken }) => shareToken),
        'Failed to create a cloud clip share link:',
      ),
    revokeShareLink: (id: string) =>
      isDone(
        api.delete(path`/api/cloud-clips/${id}/share-link`, authJsonConfig()),
        'Failed to revoke a cloud clip share link:',
      ),
    /** Open to everybody who has the link. */
    shared: (token: string) =>
      orNull(api.get<SharedClip>(path`/api/cloud-clips/shared/${token}`), 'Failed to load a shared cloud clip:'),
  }
}

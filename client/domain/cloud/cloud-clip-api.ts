/*
 * Turns the cloud clip endpoints into calls that settle with a value where a request fails. Most
 * go through `orNull`; where the caller must tell failures apart, `quietly` maps the HTTP status
 * to a word. Changes that may be sent twice pass through `retryOnceWhenLost`, and posts and trims
 * also carry a `requestKey` that has to stay the same across tries. Only the filmstrip is polled,
 * on a fixed schedule.
 */
import { promiseTimeout } from '@vueuse/core'
import type { ClipFilters, ClipKind, ClipPostFields, CloudClip } from '../../../shared/service/clips.ts'
import type { Post } from '../../../shared/service/posts.ts'
import { ask } from '../../core/service/ask.ts'
import { POST } from '../../core/service/record-needs.ts'
import { failureText, httpStatusOf, isRateLimited } from '../../core/service/http.ts'
import { findResult, isDone, isGone, orNull, quietly, retryOnceWhenLost } from '../../core/service/quiet.ts'
import { cloudLibraryErrorStatus, type CloudPostFailure } from './cloud-limits.ts'

export type { CloudAllowance, ExperienceCount, GameCount, KindCounts } from '../../../shared/service/clips.ts'

/**
 * Pauses in milliseconds, one before each ask. The first ask goes out at once, and all five
 * together wait at most 1.5 + 2.5 + 4 + 6 = 14 seconds, besides the time of the requests.
 */
const FILMSTRIP_WAITS_MS = [0, 1500, 2500, 4000, 6000]
/**
 * These statuses end the polling at once; other failures are asked again.
 */
const FILMSTRIP_REFUSALS = new Set([401, 403, 404])

export type CloudTrimFailure = 'bad-range' | 'not-ready' | 'out-of-storage' | 'not-yours' | 'too-many' | 'error'
export type CloudTrim = { status: 'accepted'; clip: CloudClip } | { status: CloudTrimFailure }
export type CloudPost = { status: 'ok'; post: Post } | { status: CloudPostFailure }

/**
 * A status that isn't listed becomes 'error'. The rate limit is missing here because `trim` tests
 * for it before it looks into this table.
 */
const trimFailures: Readonly<Record<number, CloudTrimFailure>> = {
  400: 'bad-range',
  409: 'not-ready',
  507: 'out-of-storage',
  403: 'not-yours',
}

/** Why a share link shows nothing: its clip is gone, or too large or too broken to be shown to others. */
const shareFailures: Readonly<Record<number, 'not-found' | 'unshowable'>> = {
  404: 'not-found',
  413: 'unshowable',
  415: 'unshowable',
}

/**
 * Passed as `needs` wherever a clip is answered; the library list wraps it in an array.
 */
export const CLIP = { cloudClipId: '', clipUrl: '', createdAt: '' } as const

/**
 * Shared by `get` and `find`, which differ only in how they report a failure.
 */
const readClip = (cloudClipId: string) => ask('GET /api/cloud-clips/:cloudClipId', { cloudClipId }, { needs: CLIP })

/**
 * Takes a function and not a promise, because a second try has to start a new request. The
 * function holds the caller's `requestKey`, so both tries send the same one.
 */
const posted = (publish: () => Promise<Post>, failure: string): Promise<CloudPost> =>
  quietly(
    retryOnceWhenLost(publish).then((post) => ({ status: 'ok' as const, post })),
    failure,
    (error) => ({ status: cloudLibraryErrorStatus(error) }),
  )

/**
 * `isFinal` tells the polling loop to stop: with a `url` the strip is there, without one it was
 * refused. An answer that has no URL yet is not final.
 */
async function askForFilmstrip(cloudClipId: string): Promise<{ url?: string | undefined; isFinal: boolean }> {
  try {
    const { filmstripUrl } = await ask('POST /api/cloud-clips/:cloudClipId/filmstrip', { cloudClipId }, { needs: {} })
    return { url: filmstripUrl, isFinal: Boolean(filmstripUrl) }
  } catch (error) {
    // An error without an HTTP status counts as 0, which is not in the set, so a lost connection
    // is tried again.
    if (FILMSTRIP_REFUSALS.has(httpStatusOf(error) ?? 0)) {
      console.error('Failed to fetch a cloud clip filmstrip:', failureText(error))
      return { isFinal: true }
    }
    // A rate limit is retried like the rest, only without a line in the log.
    if (!isRateLimited(error)) console.warn('Retrying a cloud clip filmstrip after a failed ask:', failureText(error))
    return { isFinal: false }
  }
}

/** The player's clips on the service. No call fails: each answers a value, or null, false or a status. */
export function useCloudClipApi() {
  return {
    library: (page: number, size: number, filters: ClipFilters = {}) =>
      orNull(
        ask('GET /api/cloud-clips', { query: { page, size, ...filters } }, { needs: [CLIP] }),
        'Failed to load the cloud clip library:',
      ),
    /** Of all clips, unless told of which. */
    libraryGames: (kind: ClipKind = {}) =>
      orNull(
        ask('GET /api/cloud-clips/me/games', { query: kind }, { needs: [{ name: '', count: 0 }] }),
        'Failed to load the cloud clip game counts:',
      ),
    libraryUgc: (kind: ClipKind) =>
      orNull(
        ask('GET /api/cloud-clips/me/ugc', { query: kind }, { needs: [{ ugc: {}, count: 0 }] }),
        'Failed to load the cloud clip experience counts:',
      ),
    libraryKinds: () =>
      orNull(
        ask('GET /api/cloud-clips/me/kinds', {}, { needs: { screenshots: 0, clips: 0, renders: 0 } }),
        'Failed to load the cloud clip kind counts:',
      ),
    get: (id: string) => orNull(readClip(id), 'Failed to load a cloud clip:'),
    /** Tells a clip that is gone from an answer that did not come. */
    find: (id: string) => findResult(readClip(id), 'Failed to load a cloud clip:'),
    allowance: () =>
      orNull(
        ask('GET /api/cloud-clips/me/allowance', {}, { needs: { usedBytes: 0, limitBytes: 0 } }),
        'Failed to load the cloud clip allowance:',
      ),

    /** Waits while the service makes the strip, for as long as the caller still wants it. */
    async filmstripWhenReady(id: string, stillWanted: () => boolean): Promise<string | null> {
      // A strip that arrives is returned even if the caller lost interest during the request,
      // since `stillWanted` is asked only before each ask.
      for (const waitMs of FILMSTRIP_WAITS_MS) {
        if (!stillWanted()) return null
        if (waitMs > 0) {
          await promiseTimeout(waitMs)
          // Interest may have ended during the pause, which lasts up to six seconds. Checking
          // again saves a needless request.
          if (!stillWanted()) return null
        }
        const { url, isFinal } = await askForFilmstrip(id)
        if (isFinal) return url ?? null
      }
      // Every ask went by without a final answer. The caller sees the same null as for a refusal
      // or for lost interest.
      return null
    },

    // Setting the same state twice leaves the same result, so this retry needs no request key.
    setPinned: (cloudClipId: string, pinned: boolean) =>
      orNull(
        retryOnceWhenLost(() =>
          ask('PATCH /api/cloud-clips/:cloudClipId/pin', { cloudClipId, body: { pinned } }, { needs: CLIP }),
        ),
        'Failed to change the pinned state of a cloud clip:',
      ),
    setTitle: (cloudClipId: string, title: string) =>
      orNull(
        retryOnceWhenLost(() =>
          ask('PATCH /api/cloud-clips/:cloudClipId/title', { cloudClipId, body: { title } }, { needs: CLIP }),
        ),
        'Failed to rename a cloud clip:',
      ),
    remove: (cloudClipId: string) =>
      isGone(() => ask('DELETE /api/cloud-clips/:cloudClipId', { cloudClipId }), 'Failed to delete a cloud clip:'),

    /** The service makes one post for each `requestKey`, however often it is asked. */
    publishAsPost: (cloudClipId: string, body: ClipPostFields, requestKey: string) =>
      posted(
        () => ask('POST /api/posts/clip/library/:cloudClipId', { cloudClipId, body }, { requestKey, needs: POST }),
        'Failed to publish a cloud clip as a post:',
      ),
    // Makes one post out of several clips. Their ids go into the body, after `fields`, so nothing
    // in `fields` can replace them.
    publishClipsAsPost: (cloudClipIds: readonly string[], fields: ClipPostFields, requestKey: string) =>
      posted(
        () => ask('POST /api/posts/clip/library', { body: { ...fields, cloudClipIds } }, { requestKey, needs: POST }),
        'Failed to publish cloud clips as a post:',
      ),

    /**
     * The part becomes a clip of its own, which is still being made when the answer comes. Tries with the same
     * `requestKey` make one.
     */
    trim: (cloudClipId: string, startSeconds: number, endSeconds: number, requestKey: string): Promise<CloudTrim> => {
      // Built once outside the retry, so both tries ask for the same range.
      const question = { cloudClipId, body: { startSeconds, endSeconds } }
      // The rate limit is tested first, then the table: 429 gives 'too-many', 409 gives
      // 'not-ready', and 500, which the table lacks, gives 'error'.
      return quietly(
        retryOnceWhenLost(() =>
          ask('POST /api/cloud-clips/:cloudClipId/trim', question, { requestKey, needs: CLIP }),
        ).then((clip) => ({ status: 'accepted' as const, clip })),
        'Failed to trim a cloud clip:',
        (error) => ({
          status: isRateLimited(error) ? 'too-many' : (trimFailures[httpStatusOf(error) ?? 0] ?? 'error'),
        }),
      )
    },

    // Answers the bare token, not a link, or null on failure. It is asked for once, without a
    // retry.
    createShareLink: (cloudClipId: string) =>
      orNull(
        ask(
          'POST /api/cloud-clips/:cloudClipId/share-link',
          { cloudClipId, body: {} },
          { needs: { shareToken: '' } },
        ).then(({ shareToken }) => shareToken),
        'Failed to create a cloud clip share link:',
      ),
    revokeShareLink: (cloudClipId: string) =>
      isDone(
        ask('DELETE /api/cloud-clips/:cloudClipId/share-link', { cloudClipId }),
        'Failed to revoke a cloud clip share link:',
      ),
    /** Open to everybody who has the link. */
    shared: (shareToken: string) =>
      quietly(
        ask('GET /api/cloud-clips/shared/:shareToken', { shareToken }, { asGuest: true, needs: { clipUrl: '' } }).then(
          (data) => ({ status: 'ok' as const, data }),
        ),
        'Failed to load a shared cloud clip:',
        (error) => ({ status: shareFailures[httpStatusOf(error) ?? 0] ?? ('error' as const) }),
      ),
  }
}

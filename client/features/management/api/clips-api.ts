/*
 * Lists published clips page by page, changes the tags of several at once and downloads single
 * ones. The `postId` of a listed clip is what the other two methods take.
 */
import type { ClipTag } from '../../../../shared/clip-tags.ts'
import type { ClipWish } from '../../../../shared/service/management/clips.ts'
import { ask } from '../../../core/service/ask.ts'
import { askFile } from '../../../core/service/ask-file.ts'
import { logged, readResult } from '../../../core/service/quiet.ts'
import { TRANSFER_MS } from './patience.ts'

export type { PublishedClip } from '../../../../shared/service/management/clips.ts'

/**
 * The fields that each clip on a page must have; others aren't checked for here.
 */
const CLIP = { postId: '', clipTags: [], likeCount: 0 } as const

export const clipsApi = {
  // The wish's fields are spread into the query next to the page and size, so an empty wish adds
  // no filter.
  getClips: (page: number, size: number, wish: ClipWish = {}) =>
    readResult(
      ask('GET /api/management/clips', { query: { page, size, ...wish } }, { needs: { content: [CLIP] } }),
      'Failed to fetch clips:',
    ),
  /** Returns how many clips have changed. */
  updateClipTags: (postIds: readonly string[], tags: readonly ClipTag[], mode: 'ADD' | 'REMOVE') =>
    logged(
      ask('PATCH /api/management/clips/tags', { body: { postIds, tags, mode } }, { needs: 0 }),
      'Failed to update clip tags:',
    ),
  // Uses `askFile`, because the answer is a file and not a record, with the time limit for
  // transfers.
  downloadClip: (postId: string) =>
    logged(
      askFile('GET /api/management/clips/:postId/download', { postId }, { timeoutMs: TRANSFER_MS }),
      'Failed to download clip:',
    ),
}

import { api, authJsonConfig, path } from '../../../core/service/http.ts'
import { fileNameFromDisposition } from '../../../core/service/file-name.ts'
import type { Page } from '../../../core/service/page.ts'
import { logged } from '../../../core/service/quiet.ts'
import type { ClipTag } from '../../../domain/captures/clip-tags.ts'
import { TRANSFER_MS } from './patience.ts'

/** A published clip as the staff finds it. */
export interface PublishedClip {
  readonly postId: string
  readonly title?: string | null
  readonly caption?: string | null
  readonly posterUrl?: string | null
  readonly mediaUrl?: string | null
  readonly authorDisplayName: string
  readonly authorProfilePictureUrl?: string | null
  clipTags: readonly ClipTag[]
  readonly likeCount: number
  readonly createdAt: string
}

/** Leaves out what isn't given. */
export interface ClipWish {
  readonly authorId?: string | undefined
  readonly sort?: string | undefined
  readonly tag?: ClipTag | undefined
}

export interface Download {
  readonly blob: Blob
  /** As the service names it. */
  readonly fileName: string | undefined
}

/** A file of the service, with the name that it gives it. */
export async function download(address: string): Promise<Download> {
  const { data, headers } = await api.request<Blob>({
    ...authJsonConfig(),
    method: 'GET',
    path: address,
    responseType: 'blob',
    timeoutMs: TRANSFER_MS,
  })
  return { blob: data, fileName: fileNameFromDisposition(headers.get('content-disposition')) }
}

export const clipsApi = {
  getClips: (page: number, size: number, { authorId, sort, tag }: ClipWish = {}) =>
    logged(
      api.get<Page<PublishedClip>>('/api/management/clips', {
        ...authJsonConfig(),
        query: { page, size, authorId, sort, tag },
      }),
      'Failed to fetch clips:',
    ),
  /** Answers how many clips changed. */
  updateClipTags: (postIds: readonly string[], tags: readonly ClipTag[], mode: 'ADD' | 'REMOVE') =>
    logged(
      api.patch<number>('/api/management/clips/tags', { postIds, tags, mode }, authJsonConfig()),
      'Failed to update clip tags:',
    ),
  downloadClip: (postId: string) =>
    logged(download(path`/api/management/clips/${postId}/download`), 'Failed to download clip:'),
}

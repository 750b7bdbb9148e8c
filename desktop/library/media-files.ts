import { pathFromMediaUrl } from '../files/media-url.ts'
import { fileResponse } from '../runtime/pages/file-response.ts'
import type { PageRequest } from '../runtime/runtime.ts'
import type { PathAccess } from './path-access.ts'

/** Answers the page server's requests below "/media/", for the files that the library lets the client play. */
export const createMediaFiles =
  ({ isPlayable }: Pick<PathAccess, 'isPlayable'>) =>
  async (request: Pick<PageRequest, 'method' | 'headers' | 'url'>): Promise<Response> => {
    const path = pathFromMediaUrl(request.url.pathname)
    const answer =
      path && (await isPlayable(path))
        ? await fileResponse(path, request, { 'cache-control': 'no-cache' }) // an edited clip must be fetched again
        : undefined
    return answer ?? new Response('Not found', { status: 404 })
  }

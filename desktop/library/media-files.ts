import { pathFromMediaUrl } from '../files/media-url.ts'
import { readFilm } from '../media/clips/film-bytes.ts'
import { fileResponse } from '../runtime/pages/file-response.ts'
import type { PageRequest } from '../runtime/runtime.ts'
import type { PathAccess } from './path-access.ts'

/**
 * How long a file counts as being watched after the last request for it. A video player fetches it in parts, and
 * nothing while it is paused.
 */
const WATCHED_MS = 10 * 60_000

/** The files that somebody may be watching. */
export function createWatchedFiles(now: () => number) {
  const servedAt = new Map<string, number>()
  return {
    note: (path: string) => void servedAt.set(path, now()),
    isWatched: (path: string) => now() - (servedAt.get(path) ?? -Infinity) < WATCHED_MS,
  }
}

const PLAYLIST_START = '#EXTM3U'

/** Playlists aren't served, whatever their file is called: a browser would fetch every address in them. */
const isPlaylist = async (path: string) =>
  (await readFilm(path, async (film) => (await film.at(0, PLAYLIST_START.length)).toString())) === PLAYLIST_START

/** Answers the page server's requests below "/media/", for the files that the library lets the client play. */
export const createMediaFiles =
  ({ isPlayable }: Pick<PathAccess, 'isPlayable'>, onServed: (path: string) => void = () => {}) =>
  async (request: Pick<PageRequest, 'method' | 'headers' | 'url'>): Promise<Response> => {
    const path = pathFromMediaUrl(request.url.pathname)
    const answer =
      path && (await isPlayable(path)) && !(await isPlaylist(path))
        ? await fileResponse(path, request, { 'cache-control': 'no-cache' }) // an edited clip must be fetched again
        : undefined
    if (path && answer) onServed(path)
    return answer ?? new Response('Not found', { status: 404 })
  }

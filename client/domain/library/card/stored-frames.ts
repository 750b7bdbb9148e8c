import { MEDIA_URL_START } from '../../../../shared/media-url.ts'

/**
 * The frames of local clips outlive the program, so that their cards show them at once after the next start. Those of
 * clips in the cloud don't: they belong to an account, and their addresses change.
 */

const CACHE = 'kestova.clip-frames'
const PATH = '/clip-frame/'
const MAX_FRAMES = 600

const pathOf = (mediaUrl: string) => PATH + encodeURIComponent(mediaUrl)
const isLocal = (mediaUrl: string) => mediaUrl.startsWith(MEDIA_URL_START)

/** What is stored, the oldest first. Nothing if the browser doesn't allow this page to store anything. */
async function open() {
  try {
    const cache = await caches.open(CACHE)
    const stored = await cache.keys()
    return {
      cache,
      names: new Set(stored.map(({ url }) => decodeURIComponent(new URL(url).pathname.slice(PATH.length)))),
    }
  } catch {
    return undefined
  }
}
let opened: ReturnType<typeof open> | undefined
const storage = () => (opened ??= open())

export async function findStoredFrame(mediaUrl: string): Promise<Blob | undefined> {
  if (!isLocal(mediaUrl)) return undefined
  const { cache, names } = (await storage()) ?? {}
  return names?.has(mediaUrl) ? (await cache?.match(pathOf(mediaUrl)))?.blob() : undefined
}

export async function storeFrame(mediaUrl: string, frame: Blob) {
  const { cache, names } = (isLocal(mediaUrl) && (await storage())) || {}
  if (!cache || !names) return
  names.add(mediaUrl)
  const [oldest = ''] = names
  if (names.size > MAX_FRAMES) await forget(oldest)
  await cache.put(pathOf(mediaUrl), new Response(frame)).catch(() => names.delete(mediaUrl)) // the disk may be full
}

async function forget(mediaUrl: string) {
  const { cache, names } = (await storage()) ?? {}
  names?.delete(mediaUrl)
  await cache?.delete(pathOf(mediaUrl))
}

/** Leaves no frame of a clip that was deleted, or changed since. */
export async function keepFramesOf(clips: readonly { readonly mediaUrl: string }[]) {
  const { names = [] } = (await storage()) ?? {}
  const listed = new Set(clips.map(({ mediaUrl }) => mediaUrl))
  for (const name of names) if (!listed.has(name)) void forget(name)
}

import { forgetStored, readStoredJson, writeStored } from '../../core/stored-values.ts'

/** Whoever comes back a day later begins anew. */
const KEPT_MS = 24 * 60 * 60_000
const PLACE = 'kestova.new-profile'
/** Pictures are too large for the storage that holds the rest. */
const PICTURE = '/new-profile-picture'

interface Stored<Content> {
  readonly accountId: string
  /** In epoch milliseconds. */
  readonly keptAt: number
  readonly content: Content
}

/**
 * What an account has filled in of its profile, until that is made: the page may go before, with the session, by a step
 * back or with the whole program. No other account gets to see it.
 */
export function storedProfile<Content extends object>(accountId: string) {
  const stored = readStoredJson(PLACE) as Stored<Content> | undefined
  const isOwn = stored?.accountId === accountId && Date.now() - stored.keptAt < KEPT_MS

  /** Without a picture, one that was there goes. Where there is no room for it, the player picks it again. */
  async function keepPicture(image?: Blob, name = '') {
    try {
      const cache = await caches.open(PLACE)
      if (image) await cache.put(PICTURE, new Response(image, { headers: { 'X-Name': encodeURIComponent(name) } }))
      else await cache.delete(PICTURE)
    } catch {
      // This page may not keep any.
    }
  }

  function forget() {
    forgetStored(PLACE)
    void keepPicture()
  }
  if (!isOwn) forget()

  return {
    content: isOwn ? stored.content : undefined,
    keep: (content: Content) =>
      writeStored(PLACE, JSON.stringify({ accountId, keptAt: Date.now(), content } satisfies Stored<Content>)),
    keepPicture,
    async findPicture(): Promise<{ image: Blob; name: string } | undefined> {
      try {
        const found = isOwn ? await (await caches.open(PLACE)).match(PICTURE) : undefined
        return found && { image: await found.blob(), name: decodeURIComponent(found.headers.get('X-Name') ?? '') }
      } catch {
        return undefined
      }
    },
    forget,
  }
}

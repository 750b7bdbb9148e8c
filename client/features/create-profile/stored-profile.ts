import { forgetBegun, readBegun, writeBegun } from '../../core/session/begun.ts'

const THING = 'new-profile'
/** Pictures are too large for `localStorage`, so they are kept in a cache. */
const PICTURES = 'kestova.new-profile'
const PICTURE = '/new-profile-picture'

/** Stores the picture, or deletes the stored one. If there is no room, the player must choose it again. */
async function keepPicture(image?: Blob, name = '') {
  try {
    const cache = await caches.open(PICTURES)
    if (image) await cache.put(PICTURE, new Response(image, { headers: { 'X-Name': encodeURIComponent(name) } }))
    else await cache.delete(PICTURE)
  } catch {
    // The browser doesn't allow this page to store anything.
  }
}

/**
 * Keeps an unfinished profile form, in case the player leaves or reloads the page, or the session ends. It is only
 * shown to the same account.
 */
export function storedProfile<Content extends object>(accountId: string) {
  const content = readBegun<Content>(THING, accountId)

  function forget() {
    forgetBegun(THING)
    void keepPicture()
  }
  if (!content) forget()

  return {
    content,
    keep: (changed: Content) => writeBegun(THING, accountId, changed),
    keepPicture,
    async findPicture(): Promise<{ image: Blob; name: string } | undefined> {
      try {
        const found = content ? await (await caches.open(PICTURES)).match(PICTURE) : undefined
        return found && { image: await found.blob(), name: decodeURIComponent(found.headers.get('X-Name') ?? '') }
      } catch {
        return undefined
      }
    },
    forget,
  }
}

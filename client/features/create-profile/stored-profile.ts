import { forgetDraft, newestDraft, writeDraft } from '../../core/session/kept-drafts.ts'

const THING = 'new-profile'
/** Pictures are too large for `localStorage`, so they are kept in a cache, by their account. */
const PICTURES = 'kestova.new-profile'
const PICTURE_PATH = '/new-profile-picture/'

/** Does nothing if the browser doesn't allow this page to store anything. */
async function withPictures<Answer>(act: (cache: Cache) => Promise<Answer>): Promise<Answer | undefined> {
  try {
    return await act(await caches.open(PICTURES))
  } catch {
    return undefined
  }
}

/** Deletes the pictures of forms that are gone, whoever filled them in. */
const tidy = () =>
  withPictures(async (cache) => {
    for (const { url } of await cache.keys()) {
      const userId = decodeURIComponent(new URL(url).pathname.slice(PICTURE_PATH.length))
      if (!newestDraft({ userId, thing: THING })) await cache.delete(url)
    }
  })

/**
 * Keeps an unfinished profile form, in case the player leaves or reloads the page, or the session ends. It is only
 * shown to the same account.
 */
export function storedProfile<Content extends object>(accountId: string) {
  const { content, place = { userId: accountId, thing: THING, id: 'form' } } =
    newestDraft<Content>({ userId: accountId, thing: THING }) ?? {}
  const picturePath = PICTURE_PATH + encodeURIComponent(accountId)
  const tidied = tidy()

  return {
    content,
    keep: (changed: Content) => writeDraft(place, changed),
    /** Without a picture, the stored one is deleted. If there is no room for one, the player must choose it again. */
    async keepPicture(image?: Blob, name = '') {
      await tidied
      await withPictures<unknown>((cache) =>
        image
          ? cache.put(picturePath, new Response(image, { headers: { 'X-Name': encodeURIComponent(name) } }))
          : cache.delete(picturePath),
      )
    },
    async findPicture(): Promise<{ image: Blob; name: string } | undefined> {
      await tidied
      const found = await withPictures((cache) => cache.match(picturePath))
      return found && { image: await found.blob(), name: decodeURIComponent(found.headers.get('X-Name') ?? '') }
    },
    forget() {
      forgetDraft(place)
      void tidy()
    },
  }
}

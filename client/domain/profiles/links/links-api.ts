/*
 * Sends every change to a player's links, their pictures and their headers to the service. Each
 * call wraps its request in `logged` with its own message. The two that create something also take
 * a request key from the caller, the two that remove a whole link or header go through
 * `untilGone`, and picture uploads wait in a queue of their own.
 */
import type { LinkBody } from '../../../../shared/service/profiles.ts'
import { ask } from '../../../core/service/ask.ts'
import { LONG_TIMEOUT_MS } from '../../../core/service/http.ts'
import { logged, untilGone } from '../../../core/service/quiet.ts'
import { createSpacedQueue } from '../../../core/service/spaced-queue.ts'

export type { LinkBody } from '../../../../shared/service/profiles.ts'

const IMAGE_GAP_MS = 1000
/**
 * One queue for the whole module, so uploads for different links take turns as well. Removing a
 * picture doesn't pass through it.
 */
const inTurn = createSpacedQueue(IMAGE_GAP_MS)

/**
 * The fields that an answer holding a link is asked to have. Calls whose answer isn't used as a
 * link, such as pinning, leave it out.
 */
const LINK = { linkId: '', linkName: '', linkAddress: '' } as const

/** The links of the signed-in player. Every call fails with what the service said; what is made is made once a key. */
export const linksApi = {
  // The caller makes the key and must use the same one when it tries again; a new key stands for
  // another link.
  addLink: (userId: string, link: LinkBody, requestKey: string) =>
    logged(
      ask('POST /api/links/:userId/user-links', { userId, body: link }, { requestKey, needs: LINK }),
      'Error adding link:',
    ),
  updateLink: (userId: string, linkId: string, link: LinkBody) =>
    logged(
      ask('PATCH /api/links/:userId/user-links/:linkId', { userId, linkId, body: link }, { needs: LINK }),
      'Error updating link:',
    ),
  // The request is handed over as a function, so that `untilGone` decides when it is sent.
  removeLink: (userId: string, linkId: string) =>
    logged(
      untilGone(() => ask('DELETE /api/links/:userId/user-links/:linkId', { userId, linkId })),
      'Error removing link:',
    ),
  // A `File` doesn't take over the type of the blob it is made from, so the type is passed on;
  // without it the upload would have none.
  uploadImage: (userId: string, linkId: string, image: Blob, fileName: string) =>
    logged(
      inTurn(() =>
        ask(
          'PATCH /api/links/:userId/user-links/:linkId/image',
          { userId, linkId, form: { file: new File([image], fileName, { type: image.type }) } },
          { needs: LINK, timeoutMs: LONG_TIMEOUT_MS },
        ),
      ),
      'Error uploading link image:',
    ),
  removeImage: (userId: string, linkId: string) =>
    logged(
      ask('DELETE /api/links/:userId/user-links/:linkId/image', { userId, linkId }, { needs: LINK }),
      'Error removing link image:',
    ),
  // Pinning and unpinning are POST and DELETE on one path; the link's other fields are not sent.
  pinFeatured: (userId: string, linkId: string) =>
    logged(ask('POST /api/links/:userId/user-links/:linkId/featured', { userId, linkId }), 'Error pinning link:'),
  unpinFeatured: (userId: string, linkId: string) =>
    logged(ask('DELETE /api/links/:userId/user-links/:linkId/featured', { userId, linkId }), 'Error unpinning link:'),
  // Here the answer is asked for the new header's id, which renaming and removing need later.
  createHeader: (userId: string, name: string, requestKey: string) =>
    logged(
      ask(
        'POST /api/links/:userId/link-headers',
        { userId, body: { name } },
        { requestKey, needs: { linkHeaderId: '' } },
      ),
      'Error adding link header:',
    ),
  // Only the name goes out; where the header's links stand is the matter of `reorder`.
  renameHeader: (userId: string, headerId: string, name: string) =>
    logged(
      ask('PATCH /api/links/:userId/link-headers/:headerId', { userId, headerId, body: { name } }),
      'Error renaming link header:',
    ),
  removeHeader: (userId: string, headerId: string) =>
    logged(
      untilGone(() => ask('DELETE /api/links/:userId/link-headers/:headerId', { userId, headerId })),
      'Error removing link header:',
    ),
  /** All links in their order, group by group; those without a header first. */
  reorder: (userId: string, groups: readonly { headerId: string | null; linkIds: readonly string[] }[]) =>
    logged(ask('PATCH /api/links/:userId/user-links/order', { userId, body: { groups } }), 'Error ordering links:'),
}

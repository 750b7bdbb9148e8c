import {
  api,
  authJsonConfig,
  authMultipartConfig,
  longTimeoutApi,
  path,
  withRequestKey,
} from '../../../core/service/http.ts'
import { unlessGone } from '../../../core/service/quiet.ts'
import { createSpacedQueue } from '../../../core/service/spaced-queue.ts'
import type { LinkHeader, ProfileLink } from './profile-links.ts'

const IMAGE_GAP_MS = 1000
const inTurn = createSpacedQueue(IMAGE_GAP_MS)

/** What players say of a link themselves; its picture follows on its own. */
export type LinkBody = Required<
  Pick<
    ProfileLink,
    | 'linkName'
    | 'linkAddress'
    | 'type'
    | 'code'
    | 'iconMode'
    | 'iconKey'
    | 'color'
    | 'showOnProfile'
    | 'showOnShared'
    | 'headerId'
  >
>

/** The links of the signed-in player. Every call fails with what the service said; what is made is made once a key. */
export const linksApi = {
  addLink: (userId: string, link: LinkBody, key: string) =>
    api.post<ProfileLink>(path`/api/links/${userId}/user-links`, link, withRequestKey(authJsonConfig(), key)),
  updateLink: (userId: string, linkId: string, link: LinkBody) =>
    api.patch<ProfileLink>(path`/api/links/${userId}/user-links/${linkId}`, link, authJsonConfig()),
  removeLink: (userId: string, linkId: string) =>
    unlessGone(api.delete(path`/api/links/${userId}/user-links/${linkId}`, authJsonConfig())),
  uploadImage(userId: string, linkId: string, image: Blob, fileName: string) {
    const form = new FormData()
    form.append('file', image, fileName)
    const address = path`/api/links/${userId}/user-links/${linkId}/image`
    return inTurn(() => longTimeoutApi.patch<ProfileLink>(address, form, authMultipartConfig()))
  },
  removeImage: (userId: string, linkId: string) =>
    api.delete<ProfileLink>(path`/api/links/${userId}/user-links/${linkId}/image`, authJsonConfig()),
  pinFeatured: (userId: string, linkId: string) =>
    api.post(path`/api/links/${userId}/user-links/${linkId}/featured`, {}, authJsonConfig()),
  unpinFeatured: (userId: string, linkId: string) =>
    api.delete(path`/api/links/${userId}/user-links/${linkId}/featured`, authJsonConfig()),
  createHeader: (userId: string, name: string, key: string) =>
    api.post<LinkHeader>(path`/api/links/${userId}/link-headers`, { name }, withRequestKey(authJsonConfig(), key)),
  renameHeader: (userId: string, headerId: string, name: string) =>
    api.patch(path`/api/links/${userId}/link-headers/${headerId}`, { name }, authJsonConfig()),
  removeHeader: (userId: string, headerId: string) =>
    unlessGone(api.delete(path`/api/links/${userId}/link-headers/${headerId}`, authJsonConfig())),
  /** All links in their order, group by group; those without a header first. */
  reorder: (userId: string, groups: readonly { headerId: string | null; linkIds: readonly string[] }[]) =>
    api.patch(path`/api/links/${userId}/user-links/order`, { groups }, authJsonConfig()),
}

/*
 * Lets players hand out a link to a clip, take it back, and send copies of clips to friends. What
 * others get first passes through `clipForOthers`, both for a link and for a copy. Sending checks
 * each recipient in turn, adds a clip record of their own to the library of those who may have it,
 * and notifies them. Results of sending are remembered by request key, next to the routes that use
 * them.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { z } from 'zod'
import { contentTypeOf } from '../../../shared/content-types.ts'
import { createOnce } from '../http/once.ts'
import { forbidden, Refusal } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import { refuseHugePicture } from '../media/shown-media.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { clipForOthers } from './for-others.ts'
import type { CloudClip } from './records.ts'
import { sharedClipView } from './views.ts'

/**
 * Counted in the request as it arrives, before `share` drops duplicate ids.
 */
const MAX_RECIPIENTS = 10

/** Sends clips to friends, and shows them to everybody who has the link. */
export function clipSharingRoutes(service: Service): Route[] {
  const { clips, creators, files, people, follows, notifications, now } = service

  // Adds a new record under the recipient's id, but no new file: both records name the same one.
  // The origin set here is what later keeps the recipient from sending the clip on.
  function deliver(player: Player, clip: CloudClip, userId: string) {
    // These fields tie the clip to the sender's post, link and upload, or to its other copy, so
    // the recipient's record must not inherit them.
    const { postId, shareToken, uploadId, copy: _copy, ...shared } = clip
    const copy = clips.add({
      ...shared,
      cloudClipId: randomUUID(),
      ownerId: userId,
      createdAt: new Date(now()).toISOString(),
      origin: 'SHARE_CONNECT',
      sharedBy: player.userId,
      sharedFrom: clip.cloudClipId,
      pinned: false,
      companions: [],
    })
    // Names the recipient's own copy, as the sender's clip is not in their library.
    notifications.notify(userId, {
      type: 'CLIP_SHARED',
      notice: 'clipShared',
      body: clip.title ?? '',
      actorId: player.userId,
      metadata: { cloudClipId: copy.cloudClipId },
    })
  }

  /** Undefined for a clip that can't be read, or is too large for others. */
  async function sharedCopyOf(clip: CloudClip) {
    // A refusal becomes undefined, which `share` reports as ineligible recipients. Any other error
    // still fails the whole request.
    const shown = await clipForOthers(service, clip).catch((error: unknown) => {
      if (error instanceof Refusal) return undefined
      throw error
    })
    // With the same file, the size and hash in the record still hold. A different file is measured
    // anew, because its size is what counts against the recipient's storage.
    if (!shown || shown.file === clip.file) return shown
    const sizeBytes = (await files.sizeOf(shown.file)) ?? clip.sizeBytes
    return { ...shown, sizeBytes, contentHash: await files.hashOf(shown.file) }
  }

  // Puts each distinct recipient into exactly one of the three lists, so one who can't get the
  // clip doesn't stop the others.
  async function share(player: Player, clip: CloudClip, recipientIds: readonly string[]) {
    const result = { delivered: [] as string[], alreadyHeld: [] as string[], ineligible: [] as string[] }
    const shared = await sharedCopyOf(clip)
    for (const userId of new Set(recipientIds)) {
      // A player without settings counts as open to shares, but must still be a friend.
      const isOpen = people.settingsOf(userId)?.shareConnectPrivacy !== 'NO_ONE'
      const mayGet = isOpen && follows.isFriend(player.userId, userId)
      // A clip that fills the storage exactly still fits: 80 used plus 20 is allowed with 100, and
      // 21 is not.
      const fits = shared && clips.usedBytes({ userId }) + shared.sizeBytes <= creators.storageBytes({ userId })
      // Comes before the storage check, so a friend with a full library who has the clip is
      // reported as a holder. Somebody who may not get clips from this player is ineligible even
      // if they hold it.
      if (mayGet && clips.holdersOf(clip).includes(userId)) result.alreadyHeld.push(userId)
      else if (!mayGet || !fits) result.ineligible.push(userId)
      else {
        deliver(player, shared, userId)
        result.delivered.push(userId)
      }
    }
    return result
  }

  // Held in memory, so a request key is known only as long as this process runs.
  const shares = new Map<string, Awaited<ReturnType<typeof share>>>()
  const shareOnce = createOnce((requestKey) => shares.get(requestKey))

  return [
    route('GET /api/cloud-clips/shared/:shareToken', { access: 'anyone' }, async ({ params }) =>
      sharedClipView(service, await clipForOthers(service, clips.findByLink(params.shareToken))),
    ),
    route(
      'POST /api/cloud-clips/:cloudClipId/share-link',
      { access: 'author', body: z.object({}) },
      ({ player, params }) => {
        // Unlike the routes that use `findOwn`, this one needs a finished clip: one that is still
        // processing is refused.
        const clip = clips.findFinished(player, params.cloudClipId)
        // Nobody could open the link.
        if (contentTypeOf(clip.file).startsWith('image/')) refuseHugePicture(clip.sizeBytes)
        // Asking again returns the link that already exists. A new token is 12 random bytes,
        // written as 16 characters.
        const shareToken = clip.shareToken ?? randomBytes(12).toString('base64url')
        clips.change(clip, { shareToken })
        return { shareToken }
      },
    ),
    route('DELETE /api/cloud-clips/:cloudClipId/share-link', { access: 'player' }, ({ player, params }) => {
      // The token is dropped, not paused: a link made later gets a new one, and the old address
      // doesn't come back.
      clips.change(clips.findOwn(player, params.cloudClipId), { shareToken: undefined })
    }),
    route('GET /api/cloud-clips/:cloudClipId/recipients', { access: 'player' }, ({ player, params }) => ({
      recipientIds: clips.holdersOf(clips.findOwn(player, params.cloudClipId)),
    })),
    route(
      'POST /api/cloud-clips/:cloudClipId/share',
      {
        access: 'author',
        body: z.object({ recipientIds: z.array(z.string()).min(1).max(MAX_RECIPIENTS) }),
        perMinute: 120,
      },
      (call) => {
        const { player, params, body } = call
        const clip = clips.findFinished(player, params.cloudClipId)
        if (clip.origin === 'SHARE_CONNECT') throw forbidden('Clips from friends stay between you')
        // The clip is looked up and checked on each call, even for a repeated request; only the
        // sending itself is left to `shareOnce`.
        return shareOnce(call, async (requestKey) => {
          const result = await share(player, clip, body.recipientIds)
          // Stored only after `share` has succeeded, so a failed attempt leaves no result behind
          // for its key.
          shares.set(requestKey, result)
          return result
        })
      },
    ),
  ]
}

/*
 * Lets players manage their own pictures and sounds, turn references in templates into addresses,
 * and browse the sounds that others have shared. Ownership and storage are left to styleAssets;
 * the handlers add what depends on other services, namely sanctions, reports and author names.
 * Resolving skips what the player may not use instead of failing, so one lost asset doesn't spoil
 * a whole template.
 */
import { z } from 'zod'
import { assetIdSchema, soundRefSchema } from '../../../shared/style-packs/pack.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { StyleAsset } from './records.ts'
import { uploadIn } from './upload-in.ts'

const PAGE_SIZE = 30

const ids = z.object({ ids: z.array(assetIdSchema).max(200) })
const refs = z.object({ refs: z.array(soundRefSchema).max(200) })
const change = z.object({
  name: z.string().trim().min(1).max(80).exactOptional(),
  communityShared: z.boolean().exactOptional(),
})

export function styleAssetRoutes({ styleAssets, files, people, contentReports, sanctions }: Service): Route[] {
  // A withheld sound is hidden from everybody, a reported one also from the player who reported
  // it.
  const isHidden = ({ userId }: Player, { id }: StyleAsset) =>
    contentReports.isWithheld('STYLE_SOUND', id) || contentReports.hasReported(userId, 'STYLE_SOUND', id)
  const sharedView = ({ id, file, name, width, height, durationMs, communityShared }: StyleAsset) => ({
    id,
    url: files.address(file),
    name,
    width,
    height,
    durationMs,
    communityShared,
  })
  // The original file name goes only to the owner, because it may say more than the player wants
  // to share.
  const view = (asset: StyleAsset) => ({ ...sharedView(asset), originalFilename: asset.originalFilename })

  return [
    route('GET /api/style-assets', { access: 'player' }, ({ player, query }) =>
      styleAssets.ownedBy(player, query.get('kind') === 'SOUND' ? 'SOUND' : 'IMAGE').map(view),
    ),
    route('POST /api/style-assets', { access: 'player', perMinute: 60 }, async ({ player, form }) =>
      reply(201, view(await styleAssets.addImage(player, uploadIn(await form())))),
    ),
    route('POST /api/style-assets/sounds', { access: 'player', perMinute: 60 }, async ({ player, form }) => {
      const body = await form()
      const isShared = body.get('shared') === 'true'
      // Comes before addSound, so that a refused upload leaves no stored file behind. Silenced
      // players can still add private sounds.
      if (isShared) sanctions.refuseSilenced(player)
      const sound = await styleAssets.addSound(player, uploadIn(body), isShared)
      return reply(201, view(sound))
    }),
    route('PATCH /api/style-assets/:assetId', { access: 'player', body: change }, ({ player, params, body }) => {
      // Without a new value, the present state counts. A silenced player thus can't rename a
      // shared sound, but can stop sharing it, because false is not replaced by the fallback.
      if (body.communityShared ?? styleAssets.get(params.assetId)?.communityShared) sanctions.refuseSilenced(player)
      return view(styleAssets.change(player, params.assetId, body))
    }),
    route('DELETE /api/style-assets/:assetId', { access: 'player' }, ({ player, params }) =>
      styleAssets.remove(player, params.assetId),
    ),
    route('POST /api/style-assets/missing', { access: 'player', body: ids }, ({ player, body }) => ({
      missing: body.ids.filter((id) => !styleAssets.findImage(player.userId, id)),
    })),
    route('POST /api/style-assets/resolve', { access: 'player', body: ids }, ({ player, body }) => {
      const found = body.ids.flatMap((id) => styleAssets.findImage(player.userId, id) ?? [])
      return { urls: Object.fromEntries(found.map(({ id, file }) => [id, files.address(file)])) }
    }),

    route('POST /api/style-sounds/resolve', { access: 'player', body: refs }, ({ player, body }) =>
      body.refs.flatMap((ref) => styleAssets.resolveSound(player, ref) ?? []),
    ),
    route('GET /api/community-sounds', { access: 'player' }, ({ player, query }) => {
      const wanted = query.get('q')?.trim().toLowerCase() ?? ''
      const found = styleAssets
        .sharedSounds()
        .filter((sound) => sound.name.toLowerCase().includes(wanted) && !isHidden(player, sound))
      // The cursor is the id of the last sound on the previous page. If it is absent or no longer
      // in the list, findIndex gives -1 and the list starts from the top again.
      const start = found.findIndex(({ id }) => id === query.get('cursor')) + 1
      // With 65 sounds, the pages start at 0, 30 and 60, and the last one has no next cursor
      // because 90 is past the end.
      const items = found.slice(start, start + PAGE_SIZE)
      return {
        items: items.map((sound) => ({
          ...sharedView(sound),
          authorId: sound.ownerId,
          authorHandle: people.card(sound.ownerId)?.displayName,
        })),
        nextCursor: start + PAGE_SIZE < found.length ? items.at(-1)?.id : null,
      }
    }),
  ]
}

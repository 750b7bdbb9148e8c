/*
 * Lets players manage the links and headers of their own profile. Handlers check the owner, read
 * the current page, build new lists and pass them to save, which stores them and signals the
 * change. Links point to headers by id, or hold null, and the handlers keep that reference valid.
 * As save replaces whole lists, a list read before an await must not be saved after it, or changes
 * made in between would be lost.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { createOnce } from '../http/once.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import { refuseForeign } from '../people/own.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { isChannel, MAX_HEADERS, plainLink } from './account-lines.ts'
import type { Link, LinkHeader } from './records.ts'
import { takePicture } from '../media/take-picture.ts'
import { hexColor, iconName } from './theme.ts'

/**
 * Counts only the links that players add themselves; those of accounts come on top.
 */
const MAX_LINKS = 25
const ICON_PIXELS = 512 * 512

const header = z.object({ name: z.string().trim().min(1).max(40) })
/**
 * Omitted fields get their defaults, also in a PATCH, which uses the same schema: leaving out
 * color resets it to null for a player's own link. The transform drops the code of anything that
 * isn't of type CODE.
 */
const link = z
  .object({
    type: z.enum(['LINK', 'CODE']).default('LINK'),
    linkName: z.string().trim().max(80).default(''),
    linkAddress: z.string().trim().max(2000).default(''),
    code: z.string().trim().max(64).nullable().default(null),
    iconMode: z.enum(['BRAND', 'ICON', 'IMAGE']).default('BRAND'),
    iconKey: iconName.nullable().default(null),
    color: hexColor.nullable().default(null),
    showOnProfile: z.boolean().default(true),
    showOnShared: z.boolean().default(true),
    headerId: z.string().nullable().default(null),
  })
  .transform((given) => ({ ...given, code: given.type === 'CODE' ? given.code : null }))
/**
 * One group more than there can be headers, because links without a header form a group of their
 * own, with headerId null.
 */
const order = z.object({
  groups: z
    .array(z.object({ headerId: z.string().nullable(), linkIds: z.array(z.string()).max(1000) }))
    .max(MAX_HEADERS + 1),
})

type GivenLink = z.infer<typeof link>

/**
 * An empty name, address or code counts as missing. A code such as "AB 12" is refused for its
 * space, while an address isn't looked at when the type is CODE.
 */
function refuseIncomplete({ type, linkName, linkAddress, code }: GivenLink) {
  const isWhole = linkName && (type === 'LINK' ? linkAddress : code && !/\s/.test(code))
  if (!isWhole) throw new Refusal(400, 'INCOMPLETE', 'A link needs a title and an address, a code has no spaces')
}

/** The part of a change that is allowed. Links of accounts keep their names, except for channels. */
function allowed(old: Link, { showOnProfile, showOnShared, headerId, ...given }: GivenLink): Partial<Link> {
  // Where a link appears is up to the player for every link, even one of an account.
  const places = { showOnProfile, showOnShared, headerId }
  if (!old.account) return { ...given, ...places }
  const { linkName, iconMode, iconKey, color } = given
  // For a channel, an empty name keeps the old one. Its type, address and code are left out here,
  // so the merge with the old link preserves them.
  return isChannel(old) ? { linkName: linkName || old.linkName, iconMode, iconKey, color, ...places } : places
}

export function linkRoutes({ profiles, uploads, files, notifications }: Service): Route[] {
  // The owner is checked before the page is read, so a foreign profile is refused before anything
  // of it is used.
  const ownPage = (player: Player, userId: string) => {
    refuseForeign(player, userId)
    return profiles.pageOf(userId)
  }

  // A list given here replaces the stored one completely, so callers pass all entries and not just
  // the changed ones. The signal follows the change.
  function save(player: Player, fields: { links?: readonly Link[]; headers?: readonly LinkHeader[] }) {
    profiles.change(player, fields)
    notifications.signal(player.userId, 'USER_UPDATED')
  }

  function findLink(player: Player, { userId, linkId }: { userId: string; linkId: string }) {
    const found = ownPage(player, userId).links.find((each) => each.linkId === linkId)
    if (!found) throw notFound('link')
    return found
  }

  // Reads the page again, so that other links changed during an upload keep their new state. The
  // link keeps its position in the list.
  function replace(player: Player, changed: Link) {
    const { links } = profiles.pageOf(player.userId)
    save(player, { links: links.map((each) => (each.linkId === changed.linkId ? changed : each)) })
    return profiles.linkView(changed)
  }

  // One pass over all links sets and clears the mark, so no more than one link is featured. An
  // undefined linkId matches none and clears them all.
  function setFeatured(player: Player, linkId: string | undefined) {
    const { links } = profiles.pageOf(player.userId)
    save(player, { links: links.map((each) => ({ ...each, featured: each.linkId === linkId })) })
  }

  // Turns the id of a header that this player doesn't have into null, so no link ends up below a
  // header that isn't there.
  const knownHeader = (player: Player, headerId: string | null) =>
    profiles.pageOf(player.userId).headers.some(({ linkHeaderId }) => linkHeaderId === headerId) ? headerId : null

  const allLinks = () => profiles.pages().flatMap(({ links }) => links)
  const allHeaders = () => profiles.pages().flatMap(({ headers }) => headers)
  // The request key is saved with the link or header itself, which is how these lookups find an
  // entry made by an earlier request.
  const linkOnce = createOnce((key) => allLinks().find(({ requestKey }) => requestKey === key))
  const headerOnce = createOnce((key) => allHeaders().find(({ requestKey }) => requestKey === key))

  function addLink(player: Player, given: GivenLink, requestKey: string): Link {
    refuseIncomplete(given)
    const { links } = profiles.pageOf(player.userId)
    if (links.filter(({ account }) => !account).length >= MAX_LINKS) {
      throw new Refusal(409, 'TOO_MANY', `A profile holds ${MAX_LINKS} links`)
    }
    // The order counts: defaults first, then the given fields, then the values that the request
    // must not decide. A new link has no picture yet, so IMAGE becomes ICON.
    const added = {
      ...plainLink,
      ...given,
      linkId: randomUUID(),
      iconMode: given.iconMode === 'IMAGE' ? ('ICON' as const) : given.iconMode,
      headerId: knownHeader(player, given.headerId),
      requestKey,
    }
    save(player, { links: [...links, added] })
    return added
  }

  function addHeader(player: Player, name: string, requestKey: string): LinkHeader {
    const { headers } = profiles.pageOf(player.userId)
    if (headers.length >= MAX_HEADERS) throw new Refusal(409, 'TOO_MANY', `A profile holds ${MAX_HEADERS} headers`)
    // With holdsAccounts false, withAccountLines doesn't pick this header as the place for account
    // links.
    const added = { linkHeaderId: randomUUID(), name, holdsAccounts: false, requestKey }
    save(player, { headers: [...headers, added] })
    return added
  }

  return [
    route('POST /api/links/:userId/link-headers', { access: 'author', body: header }, async (call) => {
      refuseForeign(call.player, call.params.userId)
      const added = await headerOnce(call, async (key) => addHeader(call.player, call.body.name, key))
      // The answer comes from the page as it is now, since headerViews works on a whole page.
      return reply(
        201,
        profiles
          .headerViews(profiles.pageOf(call.player.userId))
          .find((each) => each.linkHeaderId === added.linkHeaderId),
      )
    }),
    route(
      'PATCH /api/links/:userId/link-headers/:headerId',
      { access: 'author', body: header },
      ({ params: { userId, headerId }, player, body }) => {
        const { headers } = ownPage(player, userId)
        if (!headers.some(({ linkHeaderId }) => linkHeaderId === headerId)) throw notFound('header')
        // The body holds only a name, so the header keeps its id, its position and its
        // holdsAccounts.
        save(player, { headers: headers.map((each) => (each.linkHeaderId === headerId ? { ...each, ...body } : each)) })
      },
    ),
    route(
      'DELETE /api/links/:userId/link-headers/:headerId',
      { access: 'player' },
      ({ params: { userId, headerId }, player }) => {
        const { headers, links } = ownPage(player, userId)
        // Both lists go into one save. The links of the deleted header stay on the profile without
        // a header instead of pointing to one that is gone.
        save(player, {
          headers: headers.filter(({ linkHeaderId }) => linkHeaderId !== headerId),
          links: links.map((each) => (each.headerId === headerId ? { ...each, headerId: null } : each)),
        })
      },
    ),

    route('POST /api/links/:userId/user-links', { access: 'author', body: link }, async (call) => {
      refuseForeign(call.player, call.params.userId)
      return reply(201, profiles.linkView(await linkOnce(call, async (key) => addLink(call.player, call.body, key))))
    }),
    route(
      'PATCH /api/links/:userId/user-links/order',
      { access: 'player', body: order },
      ({ params: { userId }, player, body: { groups } }) => {
        const { headers, links } = ownPage(player, userId)
        // Takes the links in the order of the request, each with the header of its group. Ids that
        // match no link of the player are skipped.
        const listed = groups.flatMap(({ headerId, linkIds }) =>
          linkIds.flatMap((linkId) => {
            const found = links.find((each) => each.linkId === linkId)
            return found ? { ...found, headerId: knownHeader(player, headerId) } : []
          }),
        )
        // Headers that no group names get the place after all groups, and as the sort is stable,
        // they keep their order among themselves. With groups for B and A, the headers A, B, C get
        // the places 1, 0, 2 and become B, A, C.
        const placeOf = ({ linkHeaderId }: LinkHeader) => {
          const place = groups.findIndex(({ headerId }) => headerId === linkHeaderId)
          return place < 0 ? groups.length : place
        }
        // Links that the request doesn't name were added meanwhile. They stay at the end.
        const others = links.filter(({ linkId }) => !listed.some((each) => each.linkId === linkId))
        // The map removes links named twice: such a link keeps its first position but takes the
        // header of its last mention.
        save(player, {
          headers: headers.toSorted((a, b) => placeOf(a) - placeOf(b)),
          links: [...new Map([...listed, ...others].map((each) => [each.linkId, each])).values()],
        })
      },
    ),
    route(
      'PATCH /api/links/:userId/user-links/:linkId',
      { access: 'author', body: link },
      ({ params, player, body }) => {
        const old = findLink(player, params)
        // Links of accounts skip this check, because allowed() ignores their address and keeps the
        // old name where the new one is empty or not permitted.
        if (!old.account) refuseIncomplete(body)
        const given = { ...body, headerId: knownHeader(player, body.headerId) }
        const changed = { ...old, ...allowed(old, given) }
        // IMAGE needs a stored picture; without one, the link falls back to ICON.
        return replace(player, changed.iconMode === 'IMAGE' && !old.image ? { ...changed, iconMode: 'ICON' } : changed)
      },
    ),
    route('DELETE /api/links/:userId/user-links/:linkId', { access: 'player' }, async ({ params, player }) => {
      const { links } = ownPage(player, params.userId)
      const gone = links.find(({ linkId }) => linkId === params.linkId)
      // withAccountLines adds a link for a linked account that lacks one, so a deleted line could
      // come back.
      if (gone?.account) throw new Refusal(409, 'ACCOUNT', 'This line goes with its account')
      // The link goes first and its picture second, so that no saved link refers to a removed
      // file. An unknown id leaves the links as they are.
      save(player, { links: links.filter((each) => each !== gone) })
      await files.remove(gone?.image)
    }),

    route('POST /api/links/:userId/user-links/:linkId/featured', { access: 'player' }, ({ params, player }) =>
      setFeatured(player, findLink(player, params).linkId),
    ),
    route('DELETE /api/links/:userId/user-links/:linkId/featured', { access: 'player' }, ({ params, player }) => {
      // If another link is the featured one, it stays so.
      if (findLink(player, params).featured) setFeatured(player, undefined)
    }),

    route(
      'PATCH /api/links/:userId/user-links/:linkId/image',
      { access: 'author' },
      async ({ params, player, form }) => {
        // Refuses a foreign or unknown link before the upload is taken in. The result isn't kept,
        // as the link is looked up again afterwards.
        findLink(player, params)
        const image = await takePicture(uploads, player, await form(), { mostPixels: ICON_PIXELS })
        const old = findLink(player, params) // it may have changed during the upload
        const view = replace(player, { ...old, image, iconMode: 'IMAGE' })
        // Only now does no link use the old picture any more.
        await files.remove(old.image)
        return view
      },
    ),
    route('DELETE /api/links/:userId/user-links/:linkId/image', { access: 'player' }, async ({ params, player }) => {
      // Taking image out of the object is what removes it from the saved link, since replace
      // stores exactly what it is given.
      const { image, ...old } = findLink(player, params)
      const view = replace(player, { ...old, iconMode: old.iconMode === 'IMAGE' ? 'ICON' : old.iconMode })
      await files.remove(image)
      return view
    }),
  ]
}

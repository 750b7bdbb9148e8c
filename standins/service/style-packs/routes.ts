/*
 * Declares the HTTP routes for browsing, publishing, saving and forking templates, and turns
 * requests into calls to the service. A published source passes through read, which makes refusals
 * of parse errors, then refuseUnshareable, and then once, which notes the template made for a
 * request key. Handlers wrapped in inWords answer conflicts and rate limits with a bare message.
 * Which templates a player may see is left to stylePacks, and the answers are built by the
 * functions from the views module.
 */
import { z } from 'zod'
import { momentKinds } from '../../../shared/moments.ts'
import { drawsTooMuch } from '../../../shared/style-packs/drawn-amount.ts'
import { parseStylePackDocument } from '../../../shared/style-packs/pack-text.ts'
import { type StylePack, StylePackError, textOf, userFontIdOf } from '../../../shared/style-packs/pack.ts'
import { createOnce } from '../http/once.ts'
import { pageOf } from '../http/paging.ts'
import { Refusal } from '../http/refusal.ts'
import { type Call, HANDLED, type Handled, reply, route, type Route, sendJson } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import { plainText } from '../search/plain-text.ts'
import type { Service } from '../topics.ts'
import type { PackDefinition, SharedPack } from './records.ts'
import { assetsOf, listedVersion } from './style-packs.ts'
import { ownPack, packCard, packDetail, savedPack, versionList } from './views.ts'

const visibility = z.enum(['PUBLIC', 'UNLISTED', 'PRIVATE'])
/**
 * The note is trimmed before its length is checked, so spaces at the ends don't count towards the
 * 120 characters.
 */
const publishRequest = z.object({
  source: z.string(),
  visibility,
  note: z.string().trim().max(120).optional(),
  packId: z.string().optional(),
})
const versionNumber = z.int().positive()

/**
 * For requests that need no fields. Keys that are sent anyway are dropped.
 */
const nothing = z.object({})

/**
 * The path names the place in the template. The answer has no such field when the place is
 * unknown.
 */
const rejection = (message: string, path?: string) =>
  new Refusal(400, 'STYLE_PACK_REJECTED', message, {}, path ? { path } : {})

/** Sends refusals as plain text, because players read them. */
async function inWords<Answer>(
  { response }: Pick<Call, 'response'>,
  work: () => Answer | Promise<Answer>,
): Promise<Answer | Handled> {
  try {
    // The await is needed: without it, a rejected promise would leave this function without
    // reaching the catch.
    return await work()
  } catch (error) {
    // Just 409 and 429 are put into words here. Other errors go on to the caller.
    if (!(error instanceof Refusal && (error.status === 409 || error.status === 429))) throw error
    sendJson(response, error.status, error.message)
    // The response has been written by now, so the caller gets this marker instead of an answer to
    // send.
    return HANDLED
  }
}

function read(source: string) {
  try {
    return parseStylePackDocument(source)
  } catch (error) {
    if (!(error instanceof StylePackError)) throw error
    // Splits the first issue at its path: "elements.3.text: Too long" gives "elements.3.text" and
    // "Too long". The s flag lets the message run over several lines. An issue without a path
    // doesn't match, and then the error's own message is used.
    const [, path, message] = /^([\w.-]+): (.+)$/s.exec(error.issues[0] ?? '') ?? []
    throw message ? rejection(message, path) : rejection(error.message)
  }
}

/**
 * Three players who saved it and a crowd of 120 make 123.
 */
const popularity = ({ saves, crowd }: SharedPack) => Object.keys(saves).length + crowd.saves
const nameOf = (pack: SharedPack) => listedVersion(pack)?.definition.name ?? ''
const orders: Readonly<Record<string, (a: SharedPack, b: SharedPack) => number>> = {
  POPULAR: (a, b) => popularity(b) - popularity(a),
  // The operands are swapped to get the newest first. A template without a listed version compares
  // as an empty text and comes last.
  RECENT: (a, b) => (listedVersion(b)?.createdAt ?? '').localeCompare(listedVersion(a)?.createdAt ?? ''),
  ALPHABETICAL: (a, b) => nameOf(a).localeCompare(nameOf(b)),
}

export function stylePackRoutes(service: Service): Route[] {
  const { stylePacks, styleAssets, people, sanctions } = service

  const detail = (player: Player | undefined, pack: SharedPack) => packDetail(service, pack, player)

  /** The template that each request has created, to recognise repeated ones. */
  const made = new Map<string, string>()
  // The map holds ids, not templates, so a repeated request finds the template as it is now.
  const madeOnce = createOnce((requestKey) => stylePacks.get(made.get(requestKey) ?? ''))
  const once = (call: Call<string, 'player'>, make: () => SharedPack) =>
    madeOnce(call, async (requestKey) => {
      // Making is synchronous, so the id is noted before any other request can run.
      const pack = make()
      made.set(requestKey, pack.packId)
      return pack
    })

  /** Whether a template's name, author, description or events match the search. */
  function fits(pack: SharedPack, wanted: string) {
    // Without a listed version, only the author's name can match.
    const { name = '', description = '', triggers = [] } = listedVersion(pack)?.definition ?? {}
    // Triggers by time, such as fromStartSec, add no words to the search.
    const moments = triggers.flatMap(({ on }) =>
      'moment' in on ? [on.moment, momentKinds[on.moment].label, on.marker ?? ''] : [],
    )
    const author = people.card(pack.ownerId)?.displayName ?? ''
    // The wanted text must have gone through plainText too, or the two sides wouldn't compare. An
    // empty one fits every template.
    return [name, description, author, ...moments].some((text) => plainText(text).includes(wanted))
  }

  /** Refuses templates with something that can't be shown to others, and names its place in the template. */
  function refuseUnshareable(player: Player, pack: StylePack) {
    // Elements without text or a font are tested as Inter. The index goes into the path, so the
    // third element gives "elements.2.text.font".
    const ownFont = pack.elements.findIndex((element) => userFontIdOf(textOf(element)?.font ?? 'Inter') !== undefined)
    if (ownFont >= 0) throw rejection('Uploaded fonts can’t be published yet', `elements.${ownFont}.text.font`)
    if (drawsTooMuch(pack)) throw rejection('Its rules draw too much to be shown to others', 'triggers')
    const { images } = assetsOf(pack)
    // Tested with the publisher's rights: the picture must be their own, shared or used in a
    // published template. The ids come without their elements, so the path can't be more exact.
    if (images.some((id) => !styleAssets.findImage(player.userId, id)))
      throw rejection('One of its pictures is no longer there', 'elements')
    const lost = pack.sounds.findIndex(({ sound }) => !styleAssets.resolveSound(player, sound))
    if (lost >= 0) throw rejection('This sound is no longer there', `sounds.${lost}.sound`)
  }

  async function publish(call: Call<string, 'player', z.infer<typeof publishRequest>>) {
    const { player, body: request } = call
    const { pack, document } = read(request.source)
    // Comes before once, so a refused template is never noted under the request's key.
    refuseUnshareable(player, pack)
    // Takes the definition from the document as the author wrote it, while the pack beside it is
    // the parsed form.
    const definition = document.toJS({ maxAliasCount: 0 }) as PackDefinition
    const published = await once(call, () => stylePacks.publish(player, pack, { ...request, definition }))
    return reply(201, detail(player, published))
  }

  // The usual access. Visitor routes can be called without a player, which detail allows for.
  const access = 'player'
  return [
    route('GET /api/community/browse/styles', { access: 'visitor' }, ({ player, query }) => {
      // Prepared in the same way as the texts that fits compares it with.
      const wanted = plainText(query.get('search')?.trim() ?? '')
      // A missing sort, or one such as "NEWEST", falls back to the popular order.
      const order = orders[query.get('sort') ?? ''] ?? orders['POPULAR']
      const found = stylePacks.listedFor(player).filter((pack) => fits(pack, wanted))
      return pageOf(found.toSorted(order), query, (pack) => packCard(service, pack, player))
    }),
    route('GET /api/style-packs/library', { access }, ({ player }) => ({
      own: stylePacks.ownedBy(player).map((pack) => ownPack(service, pack, player)),
      saved: stylePacks.savedBy(player).flatMap((pack) => savedPack(service, pack, player)),
    })),
    route('GET /api/style-packs/publish-quota', { access }, ({ player }) => stylePacks.quotaOf(player)),
    route('GET /api/style-packs/:packId', { access: 'visitor' }, ({ player, params }) =>
      detail(player, stylePacks.findFor(player, params.packId)),
    ),
    route('GET /api/style-packs/:packId/versions', { access: 'visitor' }, ({ player, params }) =>
      versionList(stylePacks.findFor(player, params.packId), player),
    ),
    route('POST /api/style-packs', { access: 'author', body: publishRequest, perMinute: 20 }, (call) =>
      inWords(call, () => publish(call)),
    ),
    route(
      'POST /api/style-packs/:packId/save',
      { access, body: z.object({ versionNumber: versionNumber.optional() }), perMinute: 60 },
      (call) =>
        inWords(call, () => {
          // The version number may be left out, and save then gets undefined.
          const { player, params, body } = call
          return detail(player, stylePacks.save(player, params.packId, body.versionNumber))
        }),
    ),
    route('DELETE /api/style-packs/:packId/save', { access }, ({ player, params }) =>
      stylePacks.unsave(player, params.packId),
    ),
    route('POST /api/style-packs/:packId/fork', { access: 'author', body: nothing, perMinute: 20 }, (call) =>
      inWords(call, async () => {
        // Goes through once like publishing, so that a repeated request can be recognised.
        const { player, params } = call
        return reply(201, detail(player, await once(call, () => stylePacks.fork(player, params.packId))))
      }),
    ),
    route('PATCH /api/style-packs/:packId', { access, body: z.object({ visibility }) }, (call) =>
      inWords(call, () => {
        const { player, params, body } = call
        // Skipped for PRIVATE, so this check never stops a player from withdrawing a template.
        if (body.visibility !== 'PRIVATE') sanctions.refuseSilenced(player)
        return detail(player, stylePacks.setVisibility(player, params.packId, body.visibility))
      }),
    ),
    route(
      'POST /api/style-packs/:packId/versions/:versionNumber/preview-retry',
      { access, body: nothing, perMinute: 10 },
      ({ player, params }) =>
        detail(player, stylePacks.retryPreviews(player, params.packId, Number(params.versionNumber))),
    ),
  ]
}

/*
 * Takes icons from players' computers and lets admins list, lock, link, reject, reopen and replace
 * them. An offered icon is checked as it was sent, then passed on together with a function that
 * draws the version for others. Pictures from staff may have any format that can be converted, so
 * they go straight to squarePngOf, which refuses unsuitable results.
 */
import { z } from 'zod'
import { findGame, findGameById } from '../games/catalogue.ts'
import { itemsOf } from '../http/paging.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import type { GameIcon } from './records.ts'
import { isSquareIcon, squarePngOf } from './square-png.ts'

const MAX_ICON_BYTES = 512 * 1024
const MAX_NAME = 300

/**
 * The objects are strict, so a request makes one kind of change: a body with both a status and a
 * link matches none of them. REJECTED isn't allowed here, because rejecting must also block the
 * picture and so has its own route.
 */
const change = z.union([
  z.strictObject({ status: z.enum(['ACTIVE', 'LOCKED']) }),
  z.strictObject({ linkedExternalGameId: z.string() }),
  z.strictObject({ unlink: z.literal(true) }),
])

async function fileIn(form: FormData) {
  const file = form.get('file')
  if (!(file instanceof File)) throw new Refusal(400, 'INVALID', 'A picture is needed')
  return Buffer.from(await file.arrayBuffer())
}

export function gameIconRoutes({ files, gameIcons, people, shownMedia }: Service): Route[] {
  // The players' ids and the digest stay out of the answer; a display name and a count take the
  // ids' place. The name is null if there is no card for the sender.
  const view = ({ file, isDrawn: _isDrawn, digest: _digest, submittedById, agreedByIds, ...icon }: GameIcon) => ({
    ...icon,
    iconUrl: files.address(file),
    submittedByDisplayName: people.card(submittedById)?.displayName ?? null,
    agreementCount: agreedByIds.length,
    linkedExternalGameName: findGameById(icon.linkedExternalGameId ?? undefined)?.name ?? null,
  })

  return [
    route('POST /api/games/process-icons', { access: 'author', perMinute: 60 }, async ({ form, player }) => {
      const body = await form()
      const gameName = String(body.get('gameName') ?? '').trim()
      const executable = String(body.get('executable') ?? '') || null
      if (!gameName || gameName.length > MAX_NAME) throw new Refusal(400, 'INVALID', 'A game name is needed')
      if (executable && executable.length > MAX_NAME)
        throw new Refusal(400, 'INVALID', 'The program has too long a name')
      const sent = await fileIn(body)
      // A PNG has the letters "PNG" in its bytes 1 to 3, after a first byte that isn't text. A
      // shorter file gives a shorter string and fails the comparison.
      const isPng = sent.subarray(1, 4).toString('latin1') === 'PNG'
      if (!isPng || !isSquareIcon(sent) || sent.length > MAX_ICON_BYTES)
        throw new Refusal(422, 'BAD_ICON', 'The icon must be a small, square PNG')
      // A game with a picture in the catalogue needs no icon from players, so nothing is drawn or
      // stored.
      if (findGame(gameName)?.picture) return { outcome: 'HAS_ICON' }
      // Drawing is put off until offer asks for it. An offer that ends as AGREED, HAS_ICON or
      // REFUSED on its first check costs no conversion.
      const draw = () => squarePngOf(shownMedia, player.userId, sent)
      return { outcome: await gameIcons.offer(player, { gameName, executable, sent, draw }) }
    }),

    route('GET /api/management/game-icons', { access: 'admin' }, ({ query }) =>
      itemsOf(gameIcons.all(query.get('status')), query, view),
    ),
    route('PATCH /api/management/game-icons/:iconId', { access: 'admin', body: change }, ({ params, body }) => {
      if ('status' in body) return gameIcons.change(params.iconId, body)
      // Null removes the link, and only a link to a game has to be found in the catalogue.
      const linkedExternalGameId = 'unlink' in body ? null : body.linkedExternalGameId
      if (linkedExternalGameId && !findGameById(linkedExternalGameId)) throw notFound('game')
      return gameIcons.change(params.iconId, { linkedExternalGameId })
    }),
    route('POST /api/management/game-icons/:iconId/reject', { access: 'admin' }, ({ params }) =>
      gameIcons.reject(params.iconId),
    ),
    route('POST /api/management/game-icons/:iconId/reopen', { access: 'admin' }, ({ params }) =>
      gameIcons.reopen(params.iconId),
    ),
    route('POST /api/management/game-icons/:iconId/image', { access: 'admin' }, async ({ player, params, form }) =>
      gameIcons.replace(params.iconId, await squarePngOf(shownMedia, player.userId, await fileIn(await form()))),
    ),
  ]
}

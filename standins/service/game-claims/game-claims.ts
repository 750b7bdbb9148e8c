/*
 * Keeps the claims in one table and takes each from PENDING to a single final verdict. A new claim
 * is checked against the player's other claims, a decision is stored and then announced to the
 * player, and approved claims are read back as the games verified for that player.
 */
import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import { findGameById, isSameGame } from '../games/catalogue.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import type { Notifications } from '../notifications/notifications.ts'
import type { People } from '../people/people.ts'
import type { Player, Viewer } from '../people/records.ts'
import type { GameClaim } from './records.ts'
import { sampleGameClaims } from './samples.ts'

type NewClaim = Pick<GameClaim, 'externalGameId' | 'proofUrl' | 'contactEmail' | 'message'>
type Verdict = Pick<GameClaim, 'reviewNote'> & { status: 'APPROVED' | 'REJECTED' }

interface GameClaimsOptions {
  store: Store
  people: People
  notifications: Notifications
  now: () => number
}

const MAX_WAITING = 10

/** Players' claims to have made a game, and the decisions about them. */
export function createGameClaims({ store, people, notifications, now }: GameClaimsOptions) {
  const claims = store.table<GameClaim>('game-claims', ({ claimId }) => claimId, sampleGameClaims)

  // The dates are ISO strings in UTC, so comparing them as text orders them by time. Only the user
  // id is needed, which lets verifiedGamesFor call this without a whole player.
  const ownedBy = ({ userId }: Pick<Player, 'userId'>) =>
    claims.filter((claim) => claim.userId === userId).toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))

  return {
    /** Newest first. */
    ownedBy,
    /** After a rejection, the player can claim the game again with a better proof. */
    add(player: Player, claim: NewClaim) {
      const standing = ownedBy(player).filter(({ status }) => status !== 'REJECTED')
      const isKnown = standing.some(({ externalGameId }) => isSameGame(externalGameId, claim.externalGameId))
      if (isKnown) throw new Refusal(409, 'HAS_CLAIMED', 'There is a claim on this game already')
      // Only undecided claims count. With ten waiting the next is refused, but approved ones take
      // up no room.
      if (standing.filter(({ status }) => status === 'PENDING').length >= MAX_WAITING)
        throw new Refusal(409, 'TOO_MANY_CLAIMS', 'Too many claims are waiting')
      // The claim is spread first, so the fields set here win over any of the same name in it.
      return claims.put({
        ...claim,
        claimId: randomUUID(),
        userId: player.userId,
        status: 'PENDING',
        createdAt: new Date(now()).toISOString(),
        reviewNote: null,
      })
    },
    /** Newest first. */
    all: (status: string | null) =>
      claims
        .filter((claim) => !status || claim.status === status)
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),
    decide(claimId: string, verdict: Verdict) {
      const waiting = claims.get(claimId)
      if (!waiting) throw notFound('claim')
      // A verdict is final. This also keeps the player from being notified twice about one claim.
      if (waiting.status !== 'PENDING') throw new Refusal(409, 'DECIDED', 'Somebody has decided this already')
      // The verdict is spread after the stored claim, so its status and note replace PENDING and
      // null.
      const claim = claims.put({ ...waiting, ...verdict, reviewedAt: new Date(now()).toISOString() })
      // An approval has the type GAME_CLAIM_APPROVED. If the catalogue doesn't know the game, its
      // name is left empty and the notification is still sent.
      notifications.notify(claim.userId, {
        type: `GAME_CLAIM_${verdict.status}`,
        notice: verdict.status === 'APPROVED' ? 'gameVerified' : 'gameNotVerified',
        values: { game: findGameById(claim.externalGameId)?.name ?? '' },
        body: verdict.reviewNote ?? '',
      })
      return claim
    },
    // A viewer who may not read this user gets an empty list, not an error. Approved games that
    // the catalogue doesn't know are dropped by the flatMap.
    verifiedGamesFor: (viewer: Viewer, userId: string) =>
      people.mayRead(viewer, userId)
        ? ownedBy({ userId })
            .filter(({ status }) => status === 'APPROVED')
            .flatMap(({ externalGameId }) => findGameById(externalGameId) ?? [])
        : [],
    forget(player: Player) {
      claims.remove(({ userId }) => userId === player.userId)
    },
  }
}

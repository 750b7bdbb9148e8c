/*
 * Offers a dry run that lists the accounts from people.children(), and a deletion that takes the
 * ids staff have reviewed. Both answer in the same shape, through view and purgeView. The deletion
 * looks each id up among the children again, so an outdated or wrong id deletes nobody. Accounts
 * are handled one after another, and a failed deletion is reported in its own row without stopping
 * the rest.
 */
import { z } from 'zod'
import { messageOf } from '../../../shared/message-of.ts'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { ageOn } from './age.ts'
import { deletePlayer } from './delete-player.ts'
import type { Player } from './records.ts'

type Outcome = 'PENDING' | 'DELETED' | 'FAILED' | 'SKIPPED' | 'NOT_ELIGIBLE'

const reviewed = z.object({ reviewedUserIds: z.array(z.string()).min(1).max(10_000) })

/**
 * NOT_ELIGIBLE rows stay in the list but don't count as matched: of 5 rows with one NOT_ELIGIBLE
 * and one FAILED, matched is 4 and failed is 1.
 */
function purgeView<Account extends { status: Outcome }>(accounts: readonly Account[]) {
  const count = (outcome: Outcome) => accounts.filter(({ status }) => status === outcome).length
  return {
    matched: accounts.length - count('NOT_ELIGIBLE'),
    accounts,
    deleted: count('DELETED'),
    failed: count('FAILED'),
    skipped: count('SKIPPED'),
    notEligible: count('NOT_ELIGIBLE'),
  }
}

/** Finds accounts of children by their birth dates, and deletes those that staff have looked at. */
export function underThirteenRoutes(service: Service): Route[] {
  const { people, moderationLog, now } = service

  const view = ({ userId, displayName, birthDate }: Player, status: Outcome, error?: string) => ({
    userId,
    displayName,
    age: birthDate ? ageOn(now(), birthDate) : -1,
    birthDate: birthDate ?? null,
    status,
    error,
  })

  async function purge(moderator: Player, userId: string) {
    const player = people.children().find((child) => child.userId === userId)
    if (!player) {
      const { displayName = '' } = people.card(userId) ?? {}
      return { userId, displayName, age: -1, birthDate: null, status: 'NOT_ELIGIBLE' as const, error: undefined }
    }
    try {
      // The log entry comes second, so a failed deletion leaves none.
      await deletePlayer(service, player)
      moderationLog.add(moderator, 'PURGE_USER_CONTENT', { userId, note: 'Under 13: the account was deleted' })
      return view(player, 'DELETED')
    } catch (error) {
      console.error(`[service] the account ${userId} could not be deleted`, error)
      return view(player, 'FAILED', messageOf(error))
    }
  }

  const access = 'admin'
  return [
    route('GET /api/management/users/under-13', { access }, () => {
      const accounts = people.children().map((player) => view(player, 'PENDING'))
      return { dryRun: true, ...purgeView(accounts) }
    }),
    route('DELETE /api/management/users/under-13', { access, body: reviewed }, async ({ player: moderator, body }) => {
      // The set drops repeated ids. Otherwise the second one would come out as NOT_ELIGIBLE after
      // the first had deleted the account.
      const ids = [...new Set(body.reviewedUserIds)]
      // Children whom the reviewed list leaves out are kept and reported as SKIPPED, for instance
      // one who registered after the dry run.
      const unseen = people.children().filter(({ userId }) => !ids.includes(userId))
      const accounts: Awaited<ReturnType<typeof purge>>[] = []
      for (const userId of ids) accounts.push(await purge(moderator, userId))
      const all = [...accounts, ...unseen.map((player) => view(player, 'SKIPPED'))]
      return { dryRun: false, ...purgeView(all) }
    }),
  ]
}

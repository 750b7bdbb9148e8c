/*
 * Removes a player from one topic of the service after another: works and media first, then what
 * other topics hold, and the player, the account and its grants last. A rejected await stops the
 * steps after it, and the account then still exists.
 */
import { deleteWorks } from '../moderation/purge.ts'
import type { Service } from '../topics.ts'
import type { Player } from './records.ts'

/** Deletes the account with everything that belongs to it. */
export async function deletePlayer(service: Service, player: Player) {
  const { people, profiles, follows, posts, comments, clips, notifications, accounts } = service
  // Both lists are taken before anything is removed, because the uploads and comments below are
  // found through them.
  const [ownClips, ownPosts] = [clips.keptBy(player), posts.writtenBy(player)]
  clips.forget(player)
  posts.remove(...ownPosts)
  await service.uploads.discard(...ownClips, ...ownPosts.flatMap(({ media }) => media))
  // Goes by post id, as comments.forget gets only the player.
  for (const { postId } of ownPosts) comments.removeFrom({ type: 'POST', id: postId })
  await deleteWorks(service, player)
  service.activities.forget(player)
  service.articles.forget(player)
  service.stylePacks.forget(player)
  comments.forget(player)
  service.feed.forget(player)
  service.contentReports.forget(player.userId)
  service.sanctions.lift(player)
  await profiles.forget(player)
  service.achievements.forget(player)
  service.pathlume.forget(player)
  follows.forget(player)
  notifications.forget(player)
  service.preferences.forget(player)
  service.mailbox.forget(player)
  service.news.forget(player)
  service.circulars.forget(player)
  service.accountEmail.forget(player)
  service.gameClaims.forget(player)
  service.clipFailures.forget(player)
  service.creators.forget(player)
  service.signupCodes.forget(player)
  people.remove(player)
  // Accounts and grants go by account id, not by user id.
  accounts.remove(({ accountId }) => accountId === player.accountId)
  service.grants.revoke(player.accountId)
}

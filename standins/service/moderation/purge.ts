/*
 * Takes a player's content away in two ways: works that can't come back are removed along with
 * their comments and files, while posts and comments are only marked as purged through
 * contentReports. purgeContent waits for deleteWorks first, then adds its own two counts to the
 * ones that it returns.
 */
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'

/** Removes everything that the player has published. Posts and comments can be restored, everything else is deleted. */
export async function purgeContent(service: Service, player: Player) {
  const { posts, comments, contentReports } = service
  const deleted = await deleteWorks(service, player)
  // Skips what is purged already, so a second run neither marks nor counts it again: of five posts
  // with two purged, the result says 3.
  const ownPosts = posts.writtenBy(player).filter(({ postId }) => !contentReports.isPurged('POST', postId))
  const ownComments = comments
    .writtenBy(player)
    .filter(({ commentId }) => !contentReports.isPurged('COMMENT', commentId))

  const { userId: ownerId } = player
  for (const { postId } of ownPosts) contentReports.purge({ targetType: 'POST', targetId: postId, ownerId })
  for (const { commentId } of ownComments) {
    contentReports.purge({ targetType: 'COMMENT', targetId: commentId, ownerId })
  }
  return { posts: ownPosts.length, comments: ownComments.length, ...deleted }
}

/** Deletes everything that can't be restored, with all that belongs to it. */
export async function deleteWorks({ comments, reviews, activities, playlists, files }: Service, player: Player) {
  const [ratings, hosted, lists] = [reviews.keptBy(player), activities.keptBy(player), playlists.keptBy(player)]
  for (const review of ratings) {
    reviews.remove(review)
    comments.removeFrom({ type: 'RATING', id: review.ratingId })
  }
  for (const playlist of lists) {
    playlists.remove(playlist)
    comments.removeFrom({ type: 'PLAYLIST', id: playlist.playlistId })
  }
  // Handed over without its object, so remove can't rely on "this".
  hosted.forEach(activities.remove)
  // The lists read at the start still supply the covers and pictures after the records were
  // removed.
  await files.remove(...lists.map(({ cover }) => cover), ...hosted.map(({ picture }) => picture))

  return { ratings: ratings.length, activities: hosted.length, playlists: lists.length }
}

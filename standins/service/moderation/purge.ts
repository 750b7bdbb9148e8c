import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'

/** Takes out all that the player has published. Posts and comments can come back, the rest is deleted. */
export async function purgeContent(service: Service, player: Player) {
  const { posts, comments, reviews, activities, playlists, contentReports, files } = service
  const ownPosts = posts.writtenBy(player).filter(({ postId }) => !contentReports.isPurged('POST', postId))
  const ownComments = comments
    .writtenBy(player)
    .filter(({ commentId }) => !contentReports.isPurged('COMMENT', commentId))
  const [ratings, hosted, lists] = [reviews.ownedBy(player), activities.hostedBy(player), playlists.ownedBy(player)]

  const { userId: ownerId } = player
  for (const { postId } of ownPosts) contentReports.purge({ targetType: 'POST', targetId: postId, ownerId })
  for (const { commentId } of ownComments) {
    contentReports.purge({ targetType: 'COMMENT', targetId: commentId, ownerId })
  }
  for (const review of ratings) {
    reviews.remove(review)
    comments.removeFrom({ type: 'RATING', id: review.ratingId })
  }
  for (const playlist of lists) {
    playlists.remove(playlist)
    comments.removeFrom({ type: 'PLAYLIST', id: playlist.playlistId })
  }
  hosted.forEach(activities.remove)
  await Promise.all([...lists.map(({ cover }) => cover), ...hosted.map(({ picture }) => picture)].map(files.remove))

  return {
    posts: ownPosts.length,
    comments: ownComments.length,
    ratings: ratings.length,
    activities: hosted.length,
    playlists: lists.length,
  }
}

/*
 * Looks up what a report points at, so that staff can judge it. Posts and comments are shown in
 * full, a comment together with its parent; every other kind gets a short summary. That summary
 * rests on ownerOf, whose table finds the owner for each kind and so also tells whether the
 * content still exists.
 */
import type { ReportDetail } from '../../../shared/service/management/moderation.ts'
import type { CommentTarget } from '../comments/records.ts'
import type { Sent } from '../http/router.ts'
import { wordsOf } from '../posts/words.ts'
import type { Service } from '../topics.ts'
import type { ContentReport } from './content-reports.ts'

type ReportedContent = Omit<Sent<ReportDetail>, 'report' | 'contentDeleted'>

/**
 * Spread before the one key that applies, so an answer has all three keys and the later one wins.
 * Spread last, it would wipe out the content.
 */
export const NO_CONTENT = { reportedPost: undefined, reportedComment: undefined, reportedContentSummary: undefined }

/** The reported content and what it replies to, for staff. Undefined if it was deleted. */
export function reportedContent(
  service: Service,
  { targetType, targetId }: ContentReport,
): ReportedContent | undefined {
  const { people, posts, comments, files, url } = service

  // A missing parent doesn't hide the comment: a deleted post gives an undefined parentPost, and a
  // deleted rating or playlist still gives its type and id, without a name.
  function parentOf({ type, id }: CommentTarget) {
    if (type !== 'POST') {
      const ownerId = (type === 'RATING' ? service.reviews.get(id)?.userId : service.playlists.get(id)?.ownerId) ?? ''
      const authorDisplayName = people.card(ownerId)?.displayName
      return { parentPost: undefined, parentContent: { authorDisplayName, targetType: type, targetId: id } }
    }
    const post = posts.get(id)
    const parentPost = post && { author: people.ownerCard(post.authorId), caption: wordsOf(post) }
    return { parentPost, parentContent: undefined }
  }

  if (targetType === 'POST') {
    const post = posts.get(targetId)
    if (!post) return undefined
    const media = post.media.map(({ mediaType, file }) => ({ mediaType, mediaLink: files.address(file) }))
    return { ...NO_CONTENT, reportedPost: { author: people.ownerCard(post.authorId), caption: wordsOf(post), media } }
  }
  if (targetType === 'COMMENT') {
    const comment = comments.get(targetId)
    if (!comment) return undefined
    const { authorId, body, gif, target } = comment
    // The sum binds tighter than the "and", so the base address is added only if there is a GIF.
    const gifUrl = gif && url + gif
    return { ...NO_CONTENT, reportedComment: { author: people.ownerCard(authorId), body, gifUrl, ...parentOf(target) } }
  }
  // No owner counts as deleted here, because these kinds have no other check for existence.
  const authorUserId = ownerOf(service, { targetType, targetId })
  if (!authorUserId) return undefined
  const sound = targetType === 'STYLE_SOUND' ? service.styleAssets.get(targetId) : undefined
  return {
    ...NO_CONTENT,
    reportedContentSummary: {
      targetType,
      targetId,
      authorUserId,
      authorDisplayName: people.card(authorUserId)?.displayName,
      title: sound?.name,
      mediaUrl: sound && files.address(sound.file),
    },
  }
}

/** The owner of the content; undefined if it was deleted. */
export function ownerOf(
  service: Service,
  { targetType, targetId: id }: Pick<ContentReport, 'targetType' | 'targetId'>,
) {
  // Functions instead of values, so only the lookup for the requested kind runs. A new kind needs
  // an entry here, or the call below fails.
  const owners = {
    POST: () => service.posts.get(id)?.authorId,
    COMMENT: () => service.comments.get(id)?.authorId,
    RATING: () => service.reviews.get(id)?.userId,
    PLAYLIST: () => service.playlists.get(id)?.ownerId,
    ACTIVITY: () => service.activities.get(id)?.hostId,
    BLOG_POST: () => service.articles.get(id)?.authorId,
    CLOUD_CLIP() {
      // Whoever shared the clip answers for it; its owner counts only if no sharer is recorded.
      const clip = service.clips.findAny(id)
      return clip?.sharedBy ?? clip?.ownerId
    },
    STYLE_PACK: () => service.stylePacks.get(id)?.ownerId,
    STYLE_SOUND: () => service.styleAssets.get(id)?.ownerId,
    USER_PROFILE: () => service.people.card(id)?.userId,
  }
  return owners[targetType]()
}

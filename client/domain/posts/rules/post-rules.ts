import type { Post, ReactionKind } from '../post.ts'

export const reactionIcons: Readonly<Record<ReactionKind, string>> = {
  LIKE: 'pixel-heart',
  FUNNY: 'pixel-funny',
  SHOCKED: 'pixel-shocked',
  SAD: 'pixel-sad',
}

/** The icon of a reaction that has been given. */
export const givenReactionIcon = (kind: ReactionKind) => (kind === 'LIKE' ? 'pixel-heart-filled' : reactionIcons[kind])

/** Such a post shows to its author alone, who is told why. */
export const isModerationBlocked = (status: Post['status']) => status === 'FAILED' || status === 'HELD'

export const moderationMessageKey = (status: Post['status']) =>
  status === 'HELD' ? 'social.postCard.held' : 'social.postCard.failed'

/** The still that stands for a post in lists. */
export function postPreviewImage({ media: [first] }: Pick<Post, 'media'>): string | undefined {
  return (first?.mediaType === 'IMAGE' ? first.mediaLink : first?.posterUrl) || undefined
}

import type { Post, ReactionKind } from '../post.ts'

const STARS = 5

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

/** One icon a star, for a rating from 0 to 5 in halves. */
export const starIcons = (rating: number): readonly string[] =>
  Array.from({ length: STARS }, (_, index) => {
    const missing = index + 1 - rating
    if (missing <= 0) return 'tabler-star-filled'
    return missing <= 0.5 ? 'tabler-star-half-filled' : 'tabler-star'
  })

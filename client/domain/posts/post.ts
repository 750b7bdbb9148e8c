import type { Post, PostMedia, ReactionKind } from '../../../shared/service/posts.ts'

export type { GameEvent, Post, PostMedia, ReactionCounts, ReactionKind } from '../../../shared/service/posts.ts'

/** In the order in which the picker and the tabs show them. */
export const REACTION_KINDS: readonly ReactionKind[] = ['LIKE', 'FUNNY', 'SHOCKED', 'SAD']

export const isKestovaClip = ({ mediaType, source }: PostMedia) => mediaType === 'VIDEO' && source === 'KESTOVA_CLIP'

export const postPath = ({ slug, postId }: Pick<Post, 'slug' | 'postId'>) =>
  `/posts/${encodeURIComponent(slug || postId)}`

/*
 * Holds what the hashtag page needs to come back as the player left it: the loaded posts, the game
 * and the row heights, on top of the common snapshot.
 */
import { createPageReturn, type rowHeights, type Snapshot } from '../../core/navigation/page-return.ts'
import type { KeptList } from '../../core/service/paged-list.ts'
import type { PostGame } from '../../domain/games/post-game-link.ts'
import type { Post } from '../../domain/posts/post.ts'

/** `view` is the page's address. */
interface HashtagSnapshot extends Snapshot {
  readonly list: KeptList<Post>
  readonly game: PostGame | null | undefined
  readonly heights: ReturnType<typeof rowHeights>
}

export const hashtagReturn = createPageReturn<HashtagSnapshot>()

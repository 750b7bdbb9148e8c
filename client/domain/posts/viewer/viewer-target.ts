import type { FullPlaylist } from '../../playlists/playlist.ts'
import type { ReviewItem } from '../../reviews/rating.ts'
import type { Post } from '../post.ts'

/** What the viewer shows; the screen that opened it owns the record, and changes it. */
export type ViewerTarget =
  | { readonly type: 'POST'; readonly post: Post }
  | { readonly type: 'REVIEW'; readonly review: ReviewItem }
  | { readonly type: 'PLAYLIST'; readonly playlist: FullPlaylist }

/*
 * Turns a kind of content and an id into the facts that comments and reports need, above all who
 * owns it. `find` picks the lookup for the kind and passes the viewer on, and a lookup refuses by
 * throwing. `isOpenTo` runs the same path but turns a refusal into `false`, and `findCommented`
 * takes the pair stored with a comment.
 */
import type { Activities } from '../activities/activities.ts'
import type { Articles } from '../blog/articles.ts'
import type { Clips } from '../clips/clips.ts'
import type { Comments } from '../comments/comments.ts'
import type { CommentTarget } from '../comments/records.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import type { People } from '../people/people.ts'
import type { Viewer } from '../people/records.ts'
import type { Playlists } from '../playlists/playlists.ts'
import type { Posts } from '../posts/posts.ts'
import type { Reviews } from '../reviews/reviews.ts'
import type { StyleAssets } from '../style-assets/style-assets.ts'
import type { StylePacks } from '../style-packs/style-packs.ts'
import type { ContentKind } from './content-reports.ts'

interface Target {
  ownerId: string | undefined
  /** Comments are closed. */
  locked?: boolean
  /** The last part of the address, for reviews. */
  slug?: string
  /** The id of the original, if this is a copy. */
  originalId?: string | undefined
}

interface TargetsOptions {
  posts: Posts
  reviews: Reviews
  playlists: Playlists
  comments: Comments
  activities: Activities
  articles: Articles
  stylePacks: StylePacks
  styleAssets: StyleAssets
  clips: Clips
  people: People
}

export type Targets = ReturnType<typeof createTargets>

/** Finds content of all kinds for comments and reports, but only what the viewer may see. */
export function createTargets(topics: TargetsOptions) {
  const { posts, reviews, playlists, comments, activities, articles, stylePacks, styleAssets, clips, people } = topics

  // Partial, so a kind may be missing here; `find` then answers as for content that doesn't exist.
  const finders: Partial<Record<ContentKind, (viewer: Viewer, id: string) => Target>> = {
    POST: (viewer, id) => ({ ownerId: posts.findFor(viewer, id).authorId }),
    RATING: (viewer, id) => {
      const { userId: ownerId, slug } = reviews.findFor(viewer, id)
      return { ownerId, slug }
    },
    PLAYLIST: (viewer, id) => playlists.findFor(viewer, id),
    COMMENT: (viewer, id) => {
      const { authorId: ownerId, target } = comments.findFor(viewer, id)
      // Called for its refusal, not its result: a comment is hidden with the content that it
      // stands under.
      find(viewer, target.type, target.id)
      return { ownerId }
    },
    ACTIVITY: (viewer, id) => ({ ownerId: activities.findFor(viewer, id).hostId }),
    CLOUD_CLIP(viewer, id) {
      if (!viewer) throw notFound('clip')
      const { ownerId, sharedBy, sharedFrom } = clips.findOwn(viewer, id)
      // A shared copy counts as the sharer's. If A shares a clip with B, B's copy has A as its
      // owner here.
      return { ownerId: sharedBy ?? ownerId, originalId: sharedFrom }
    },
    BLOG_POST: (viewer, id) => ({ ownerId: articles.findFor(viewer, id).authorId }),
    STYLE_PACK: (viewer, id) => stylePacks.findFor(viewer, id),
    STYLE_SOUND: (_viewer, id) => styleAssets.findShared(id),
    USER_PROFILE: (viewer, id) => ({ ownerId: people.findFor(viewer, id).userId }),
  }

  function find(viewer: Viewer, kind: ContentKind, id: string): Target {
    const finder = finders[kind]
    if (!finder) throw notFound('content')
    return finder(viewer, id)
  }

  function isOpenTo(viewer: Viewer, kind: ContentKind, id: string) {
    try {
      // `find` returns a target or throws, so this is true whenever it returns at all.
      return find(viewer, kind, id) !== undefined
    } catch (error) {
      // Other errors are faults rather than answers, and must not pass for hidden content.
      if (error instanceof Refusal) return false
      throw error
    }
  }

  return {
    find,
    isOpenTo,
    findCommented: (viewer: Viewer, { type, id }: CommentTarget) => find(viewer, type, id),
  }
}

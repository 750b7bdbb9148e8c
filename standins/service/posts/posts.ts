import type { Store } from '../data/store.ts'
import { forbidden, notFound } from '../http/refusal.ts'
import { isSample } from '../media/files.ts'
import type { ContentReports } from '../moderation/content-reports.ts'
import { ADULT_YEARS, ageOn } from '../people/age.ts'
import type { People } from '../people/people.ts'
import type { Player, Viewer } from '../people/records.ts'
import { isStaff } from '../people/staff.ts'
import type { Post } from './records.ts'
import { samplePosts } from './samples.ts'

export type Posts = ReturnType<typeof createPosts>

interface PostsOptions {
  store: Store
  people: People
  contentReports: ContentReports
  onRemoved: (postIds: ReadonlySet<string>) => void
  now: () => number
}

/** The posts. All functions with a viewer only return posts that this viewer may see. Lists are newest first. */
export function createPosts({ store, people, contentReports, onRemoved, now }: PostsOptions) {
  const posts = store.table<Post>('posts', ({ postId }) => postId, samplePosts, {
    scan: { rating: 'FRIENDLY', labels: '', scannedAt: new Date(0).toISOString() },
  })

  const newest = (test: (post: Post) => boolean) =>
    posts
      .filter(test)
      .toReversed() // several may come in the same millisecond
      .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))

  /** Whether the post waits for staff, or was taken down. */
  const isHeld = ({ postId, scan }: Post) =>
    scan.rating === 'INAPPROPRIATE' || contentReports.isWithheld('POST', postId)

  const isOldEnough = (viewer: Viewer, { scan }: Post) =>
    scan.rating !== 'MATURE' || (viewer?.birthDate !== undefined && ageOn(now(), viewer.birthDate) >= ADULT_YEARS)

  /** Whether the post is still being processed, or has failed. Undefined once it is ready. */
  const processingOf = ({ status, readyAt = 0 }: Post) => status ?? (now() < readyAt ? 'PROCESSING' : undefined)

  /** A post that is held back is only visible to its author and to staff, one that was taken down to nobody. */
  const maySee = (viewer: Viewer, post: Post) =>
    people.mayRead(viewer, post.authorId) &&
    (viewer?.userId === post.authorId || isStaff('admin', viewer)
      ? !contentReports.isTakenDown('POST', post.postId)
      : !isHeld(post) && isOldEnough(viewer, post))

  function shown(post: Post | undefined, viewer: Viewer) {
    if (!post || !maySee(viewer, post)) throw notFound('post')
    return post
  }

  const findFor = (viewer: Viewer, postId: string) => shown(posts.get(postId), viewer)

  return {
    isHeld,
    maySee,
    processingOf,
    visibleTo: (viewer: Viewer) => newest((post) => maySee(viewer, post)),
    visibleBy: (authorId: string, viewer: Viewer) =>
      newest((post) => post.authorId === authorId && maySee(viewer, post)),
    /** Leaves out posts that the viewer has hidden or reported. They can only be opened by a link. */
    offeredTo: (viewer: Viewer) =>
      newest(
        (post) =>
          maySee(viewer, post) &&
          !post.hiddenBy?.includes(viewer?.userId ?? '') &&
          !contentReports.hasReported(viewer?.userId, 'POST', post.postId),
      ),
    findFor,
    findBySlugFor: (viewer: Viewer, slug: string) =>
      shown(
        posts.find((post) => post.slug === slug),
        viewer,
      ),

    /** For moderation: finds the post whoever may see it. */
    get: (postId: string) => posts.get(postId),
    /** The posts with this rating, by the scan or by staff, that weren't taken down; newest first. */
    rated: (rating: string | null) =>
      newest(({ postId, scan }) => scan.rating === rating && !contentReports.isTakenDown('POST', postId)),
    /** For staff: all published posts, whoever may see them. */
    published: () => newest((post) => !processingOf(post) && !isHeld(post)),
    writtenBy: (author: Player) => newest(({ authorId }) => authorId === author.userId),
    madeBy: (requestKey: string) => posts.find((post) => post.requestKey === requestKey),
    madeFrom: (author: Player, uploadId: string) =>
      posts.find((post) => post.uploadId === uploadId && post.authorId === author.userId),
    /** The author's post of a clip with this hash. */
    findByContent: (author: Player, contentHash: string | undefined) =>
      posts.find(
        ({ authorId, media }) =>
          authorId === author.userId && media.some((each) => contentHash && each.contentHash === contentHash),
      ),
    /** Finds the post for changes. Throws unless the player is its author or staff. */
    findToEdit(player: Player, postId: string) {
      const post = findFor(player, postId)
      if (post.authorId !== player.userId && !isStaff('admin', player)) throw forbidden('This post is not yours')
      return post
    },

    add: (post: Post) => posts.put(post),
    /** If the post was deleted meanwhile, it isn't stored again. */
    change: (post: Post, fields: Partial<Post>) => posts.change(post.postId, fields) ?? { ...post, ...fields },
    remove(...gone: readonly Post[]) {
      const ids = new Set(gone.map(({ postId }) => postId))
      posts.remove(({ postId }) => ids.has(postId))
      onRemoved(ids)
    },

    /** Ends the processing of all posts with this result. */
    finishProcessing(status: Post['status']) {
      for (const { postId } of posts.filter((post) => processingOf(post) === 'PROCESSING')) {
        posts.change(postId, { status, readyAt: undefined })
      }
    },
    /** The posts of earlier versions with media that may be more than others should load. */
    withUncheckedMedia: () =>
      posts.filter(({ isMediaChecked, media }) => !isMediaChecked && !media.every(({ file }) => isSample(file))),
    /** All posts, for statistics. */
    forFigures: () => posts.all(),
    countTouchedBy: ({ userId }: Player) =>
      posts.filter(({ reactions, reposts }) => userId in reactions || userId in reposts).length,
    showsFile: (name: string) =>
      posts.find(({ media }) => media.some(({ file, poster }) => file === name || poster === name)) !== undefined,
  }
}

/*
 * Sends the blog's requests, each through `ask`, and passes the promise on with the text for the
 * log. Ids and slugs for the path travel in the same object as `body`, `query` or `form`. `needs`
 * gives a sample of the fields that are relied on in the answer. The functions share no state, so
 * they can be called in any order.
 */
import type { BlogDraft, BlogPostStatus } from '../../../shared/service/blog.ts'
import { ask } from '../../core/service/ask.ts'
import { logged, readResult } from '../../core/service/quiet.ts'
import { BLOG_POST } from './blog-post.ts'

/**
 * 300,000 ms, which is five minutes. Only the two calls that send a file set a time limit of their
 * own.
 */
const UPLOAD_MS = 5 * 60_000
/** What is changed was read before. */
const WORDS = { ...BLOG_POST, title: '', markdownBody: '' } as const
const LIKES = { likeCount: 0 } as const

/** Every call but `getMyBookmarks` fails with what the service said, after a line in the log. */
export const useBlogApi = () => ({
  /** Answers the picture's address. */
  uploadInlineImage: (file: File) =>
    logged(
      ask('POST /api/blog/posts/images', { form: { file } }, { needs: '', timeoutMs: UPLOAD_MS }),
      'Error uploading inline image:',
    ),
  /** Answers the name of the stored file. */
  uploadCoverImage: (file: File) =>
    logged(
      ask('POST /api/blog/posts/cover-image', { form: { file } }, { needs: '', timeoutMs: UPLOAD_MS }),
      'Error uploading cover image:',
    ),
  /** Sent again with the same key, because its answer was lost, it makes one post. */
  createBlogPost: (post: Required<BlogDraft>, requestKey: string) =>
    logged(ask('POST /api/blog/posts', { body: post }, { requestKey, needs: { id: '' } }), 'Error creating blog post:'),
  // Takes a draft that may leave fields out, where `createBlogPost` requires all of them. It names
  // no `needs`, so callers should not count on fields in the answer.
  updateBlogPost: (id: string, changes: BlogDraft) =>
    logged(ask('PATCH /api/blog/posts/:id', { id, body: changes }), 'Error updating blog post:'),
  getBlogPostForEdit: (id: string) =>
    logged(ask('GET /api/blog/posts/:id/edit', { id }, { needs: WORDS }), 'Error fetching blog post for edit:'),
  getMyBlogPosts: (page: number, size: number, sort: string) =>
    logged(
      ask('GET /api/blog/posts/my', { query: { page, size, sort } }, { needs: { content: [BLOG_POST] } }),
      'Error fetching my blog posts:',
    ),
  // An empty status or sort is passed on as undefined, not as empty text: status "" with sort
  // "RECENT" gives `{ status: undefined, sort: "RECENT" }`. `getMyBlogPosts` does not do this and
  // passes its sort as it is.
  getBlogPosts: (page: number, size: number, status: BlogPostStatus | '', sort: string) =>
    logged(
      ask(
        'GET /api/blog/posts',
        { query: { page, size, status: status || undefined, sort: sort || undefined } },
        { needs: { content: [BLOG_POST] } },
      ),
      'Error fetching blog posts:',
    ),
  getBlogPostById: (id: string) =>
    logged(ask('GET /api/blog/posts/:id', { id }, { needs: BLOG_POST }), 'Error fetching blog post:'),
  reviewBlogPost: (id: string, status: 'APPROVED' | 'DENIED') =>
    logged(ask('PATCH /api/blog/posts/:id/status', { id, body: { status } }), 'Error reviewing blog post:'),
  // Takes many posts in one request. The answer lists updated and skipped ids apart, so a call
  // that succeeds does not prove that each post was changed.
  setBlogPostsArchived: (postIds: readonly string[], archived: boolean) =>
    logged(
      ask(
        'PATCH /api/blog/posts/archive',
        { body: { postIds, archived } },
        { needs: { updatedIds: [], skippedIds: [] } },
      ),
      'Error updating blog post archive state:',
    ),

  // Public reads are sent without a token, also for players who are signed in.
  getBlogPostBySlug: (slug: string) =>
    logged(
      ask('GET /api/blog/posts/slug/:slug', { slug }, { asGuest: true, needs: BLOG_POST }),
      'Error fetching blog post by slug:',
    ),
  /** Takes a like back, too. */
  likeBlogPost: (id: string) =>
    logged(ask('POST /api/blog/posts/:id/like', { id }, { asGuest: true, needs: LIKES }), 'Error liking blog post:'),
  getLikeStatus: (id: string) =>
    logged(
      ask('GET /api/blog/posts/:id/like/status', { id }, { asGuest: true, needs: LIKES }),
      'Error getting like status:',
    ),

  // Bookmarks belong to a signed-in player, so this call and the three after it leave out
  // `asGuest`.
  addBookmark: (id: string) =>
    logged(
      ask('POST /api/blog/posts/:id/bookmark', { id, body: {} }, { needs: { bookmarked: false } }),
      'Error bookmarking blog post:',
    ),
  removeBookmark: (id: string) =>
    logged(ask('DELETE /api/blog/posts/:id/bookmark', { id }), 'Error removing bookmark:'),
  // The `false` is a sample of the field, not the value that is expected.
  getBookmarkStatus: (id: string) =>
    logged(
      ask('GET /api/blog/posts/:id/bookmark/status', { id }, { needs: { bookmarked: false } }),
      'Error getting bookmark status:',
    ),
  // Goes through `readResult` and not `logged`, so a `catch` in the caller is not the place to
  // handle a failed request: the answer itself has to be checked.
  getMyBookmarks: (page: number, size: number) =>
    readResult(
      ask('GET /api/blog/bookmarks', { query: { page, size } }, { needs: { content: [BLOG_POST] } }),
      'Error fetching bookmarks:',
    ),
})

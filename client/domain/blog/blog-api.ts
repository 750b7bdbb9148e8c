import { api, authJsonConfig, authMultipartConfig, path, withRequestKey } from '../../core/service/http.ts'
import type { Page } from '../../core/service/page.ts'
import { logged } from '../../core/service/quiet.ts'
import type { BlogPost, BlogPostStatus } from './blog-post.ts'

/** What a writer sends; the service gives the post its place in the review. */
export interface BlogDraft {
  readonly title: string
  readonly markdownBody: string
  /** Left out, the stored cover stays. */
  readonly coverImageFileName?: string
}

export interface LikeState {
  readonly likeCount: number
  readonly liked: boolean
}

const UPLOAD_MS = 5 * 60_000

function upload(address: string, file: File, failure: string) {
  const form = new FormData()
  form.append('file', file)
  return logged(api.post<string>(address, form, { ...authMultipartConfig(), timeoutMs: UPLOAD_MS }), failure)
}

/** Every call that fails rejects. */
export const useBlogApi = () => ({
  /** Answers the picture's address. */
  uploadInlineImage: (file: File) => upload('/api/blog/posts/images', file, 'Error uploading inline image:'),
  /** Answers the name of the stored file. */
  uploadCoverImage: (file: File) => upload('/api/blog/posts/cover-image', file, 'Error uploading cover image:'),
  /** Sent again with the same key, because its answer was lost, it makes one post. */
  createBlogPost: (post: BlogDraft, requestKey: string) =>
    logged(
      api.post<BlogPost>('/api/blog/posts', post, withRequestKey(authJsonConfig(), requestKey)),
      'Error creating blog post:',
    ),
  updateBlogPost: (id: string, changes: BlogDraft) =>
    logged(api.patch<BlogPost>(path`/api/blog/posts/${id}`, changes, authJsonConfig()), 'Error updating blog post:'),
  getBlogPostForEdit: (id: string) =>
    logged(api.get<BlogPost>(path`/api/blog/posts/${id}/edit`, authJsonConfig()), 'Error fetching blog post for edit:'),
  getMyBlogPosts: (page: number, size: number, sort: string) =>
    logged(
      api.get<Page<BlogPost>>('/api/blog/posts/my', { ...authJsonConfig(), query: { page, size, sort } }),
      'Error fetching my blog posts:',
    ),
  getBlogPosts: (page: number, size: number, status: BlogPostStatus | '', sort: string) =>
    logged(
      api.get<Page<BlogPost>>('/api/blog/posts', {
        ...authJsonConfig(),
        query: { page, size, status: status || undefined, sort: sort || undefined },
      }),
      'Error fetching blog posts:',
    ),
  getBlogPostById: (id: string) =>
    logged(api.get<BlogPost>(path`/api/blog/posts/${id}`, authJsonConfig()), 'Error fetching blog post:'),
  reviewBlogPost: (id: string, status: 'APPROVED' | 'DENIED') =>
    logged(api.patch(path`/api/blog/posts/${id}/status`, { status }, authJsonConfig()), 'Error reviewing blog post:'),
  setBlogPostsArchived: (postIds: readonly string[], archived: boolean) =>
    logged(
      api.patch<{ updatedIds: readonly string[]; skippedIds: readonly string[] }>(
        '/api/blog/posts/archive',
        { postIds, archived },
        authJsonConfig(),
      ),
      'Error updating blog post archive state:',
    ),

  // What everybody may do goes without the player's name, also for those who are signed in.
  getBlogPostBySlug: (slug: string) =>
    logged(api.get<BlogPost>(path`/api/blog/posts/slug/${slug}`), 'Error fetching blog post by slug:'),
  /** Takes a like back, too. */
  likeBlogPost: (id: string) =>
    logged(api.post<LikeState>(path`/api/blog/posts/${id}/like`), 'Error liking blog post:'),
  getLikeStatus: (id: string) =>
    logged(api.get<LikeState>(path`/api/blog/posts/${id}/like/status`), 'Error getting like status:'),

  addBookmark: (id: string) =>
    logged(
      api.post<{ bookmarked: boolean }>(path`/api/blog/posts/${id}/bookmark`, {}, authJsonConfig()),
      'Error bookmarking blog post:',
    ),
  removeBookmark: (id: string) =>
    logged(api.delete(path`/api/blog/posts/${id}/bookmark`, authJsonConfig()), 'Error removing bookmark:'),
  getBookmarkStatus: (id: string) =>
    logged(
      api.get<{ bookmarked: boolean }>(path`/api/blog/posts/${id}/bookmark/status`, authJsonConfig()),
      'Error getting bookmark status:',
    ),
  getMyBookmarks: (page: number, size: number) =>
    logged(
      api.get<Page<BlogPost>>('/api/blog/bookmarks', { ...authJsonConfig(), query: { page, size } }),
      'Error fetching bookmarks:',
    ),
})

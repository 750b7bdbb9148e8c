/*
 * Gives staff a filtered and sorted list of published video posts, a bulk change of their tags,
 * and a download. All three routes start from published(), so a post without a video is treated
 * like one that doesn't exist. Posts are read anew on each request, and tag changes go back
 * through posts.change.
 */
import { extname } from 'node:path'
import { z } from 'zod'
import { clipFileName } from '../../../shared/clip-file-name.ts'
import { CLIP_TAGS } from '../../../shared/clip-tags.ts'
import { asAttachment } from '../http/as-attachment.ts'
import { pageOf, sorted } from '../http/paging.ts'
import { notFound } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import { sendFile } from '../http/send-file.ts'
import type { Service } from '../topics.ts'
import type { Post } from './records.ts'
import { reactionView } from './views.ts'

const tagging = z.object({
  postIds: z.array(z.string()).min(1).max(100),
  tags: z.array(z.enum(CLIP_TAGS)).min(1).max(100),
  mode: z.enum(['ADD', 'REMOVE']),
})

/**
 * The first video stands for the whole post. The address in the list and the download both come
 * from here, so they mean the same file.
 */
const videoOf = ({ media }: Post) => media.find(({ mediaType }) => mediaType === 'VIDEO')

/** Lets staff find, tag and download the clips that players have published. */
export function staffClipRoutes({ posts, people, files, films }: Service): Route[] {
  const published = () => posts.published().filter(videoOf)

  function view(post: Post) {
    const { postId, title, caption, createdAt, clipTags = [] } = post
    const [author, video] = [people.ownerCard(post.authorId), videoOf(post)]
    return {
      postId,
      title,
      caption,
      createdAt,
      clipTags,
      likeCount: reactionView(post, undefined).likeCount,
      mediaUrl: video && files.address(video.file),
      posterUrl: video?.poster && files.address(video.poster),
      authorDisplayName: author.displayName,
      authorProfilePictureUrl: author.profilePictureLink,
    }
  }

  return [
    route('GET /api/management/clips', { access: 'console' }, ({ query }) => {
      const [authorId, tag] = [query.get('authorId'), query.get('tag')]
      // An absent or empty parameter filters nothing. Each row carries createdAt and likeCount
      // beside the post, as values to sort by.
      const rows = published()
        .filter(
          (post) => (!authorId || post.authorId === authorId) && (!tag || post.clipTags?.some((own) => own === tag)),
        )
        .map((post) => ({ post, createdAt: post.createdAt, likeCount: reactionView(post, undefined).likeCount }))
      return pageOf(sorted(rows, query), query, ({ post }) => view(post))
    }),
    route(
      'PATCH /api/management/clips/tags',
      { access: 'media', body: tagging },
      ({ body: { postIds, tags, mode } }) => {
        const wanted = mode === 'ADD'
        // A post changes only if at least one named tag isn't yet as wanted. Adding FUNNY to ten
        // clips of which four have it writes six and returns 6.
        const changing = published().filter(
          ({ postId, clipTags = [] }) =>
            postIds.includes(postId) && tags.some((tag) => clipTags.includes(tag) !== wanted),
        )
        // Filtering CLIP_TAGS gives the stored tags a fixed order without duplicates. Named tags
        // follow the mode, and the others stay as the post had them.
        for (const post of changing)
          posts.change(post, {
            clipTags: CLIP_TAGS.filter((tag) => (tags.includes(tag) ? wanted : post.clipTags?.includes(tag))),
          })
        return changing.length
      },
    ),
    route('GET /api/management/clips/:postId/download', { access: 'console' }, async (call) => {
      const post = published().find(({ postId }) => postId === call.params.postId)
      const video = post && videoOf(post)
      if (!video) throw notFound('clip')
      const name = clipFileName(
        { ...post, authorDisplayName: people.ownerCard(post.authorId).displayName },
        extname(video.file),
      )
      // This has to settle before the file is sent; if it fails, the request ends here.
      await films.whenMade(video.file)
      return sendFile(call, files.pathOf(video.file), {
        'Content-Disposition': asAttachment(name),
        'Cache-Control': 'no-store',
      })
    }),
  ]
}

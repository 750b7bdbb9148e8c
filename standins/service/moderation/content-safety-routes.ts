/*
 * Lists scanned posts by rating for staff, and lets them approve or remove a post. A decision
 * carries the rating that the moderator saw, and is refused if the post has a different one by
 * now. Approval changes the rating in the post's scan, removal goes through the content reports,
 * and both are then logged.
 */
import { z } from 'zod'
import { Refusal, notFound } from '../http/refusal.ts'
import { itemsOf } from '../http/paging.ts'
import { route, type Route } from '../http/router.ts'
import type { Post } from '../posts/records.ts'
import { RATINGS } from '../posts/scan.ts'
import { tellNamedInPost } from '../posts/tell-named.ts'
import { postView } from '../posts/views.ts'
import type { Service } from '../topics.ts'

const seenRating = z.enum(RATINGS)
const decision = z.discriminatedUnion('action', [
  z.object({ action: z.literal('APPROVE'), rating: z.enum(['FRIENDLY', 'MATURE']), seenRating }),
  z.object({ action: z.literal('REMOVE'), seenRating }),
])

/** The results of the content scan, and the decisions of staff about them. */
export function contentSafetyRoutes(service: Service): Route[] {
  const { posts, people, contentReports, moderationLog } = service

  const access = 'admin'
  return [
    route('GET /api/management/content-safety', { access }, ({ player, query }) => {
      const view = (scanned: Post) => {
        // The status moves out of the post, to stand beside it with the fields of the scan.
        const { status, ...post } = postView(service, scanned, player)
        return { post, status, ...scanned.scan }
      }
      return itemsOf(posts.rated(query.get('rating')), query, view)
    }),
    route(
      'PATCH /api/management/content-safety/:postId',
      { access, body: decision },
      ({ player: moderator, params, body }) => {
        const post = posts.get(params.postId)
        // Only posts that `rated` lists can be decided. `includes` compares identity, so both
        // lookups must return the same object.
        if (!post || !posts.rated(post.scan.rating).includes(post)) throw notFound('post')
        const { postId, authorId: userId, scan } = post
        // If two moderators see `INAPPROPRIATE` and the first approves the post as `MATURE`, the
        // second gets a 409 instead of overwriting that.
        if (scan.rating !== body.seenRating) throw new Refusal(409, 'DECIDED', 'Somebody else has decided meanwhile')
        const subject = { userId, contentType: 'POST', contentId: postId, note: scan.labels }
        if (body.action === 'APPROVE') {
          // The new rating goes into a copy of the scan, so the check below still sees the old
          // one.
          const approved = posts.change(post, { scan: { ...scan, rating: body.rating } })
          // The players whom the post names weren't notified while it was held back.
          if (scan.rating === 'INAPPROPRIATE') tellNamedInPost(service, people.find(userId), approved)
          moderationLog.add(moderator, 'APPROVE_CONTENT', subject)
          return { postId, rating: body.rating }
        }
        // Stored like a report that the moderator has made and decided at once.
        const report = contentReports.file({
          targetType: 'POST',
          targetId: postId,
          reportReason: 'INAPPROPRIATE_CONTENT',
          reportDescription: scan.labels || null,
          reporterId: moderator.userId,
        })
        // `file` creates reports as open and not removed, so taking the post down needs this
        // second step.
        contentReports.decide(report, { status: 'RESOLVED', removed: true })
        moderationLog.add(moderator, 'REMOVE_POST', subject)
        return { postId, removed: true }
      },
    ),
  ]
}

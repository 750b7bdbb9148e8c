/*
 * Connects the blog's HTTP addresses to the article store and turns the results into views.
 * `articleRoutes` holds the writers' and admins' routes and puts the readers' routes in front.
 * Bodies are checked by the schemas, then an article is found under the rules for the caller,
 * changed, and shown through `articleView` or `articleCard`. Covers are uploaded first and named
 * afterwards, so creating or editing an article checks that the picture is there.
 */
import type { IncomingMessage } from 'node:http'
import { basename } from 'node:path'
import { z } from 'zod'
import { createOnce } from '../http/once.ts'
import { pageOf, sorted } from '../http/paging.ts'
import { Refusal } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import { takePicture } from '../media/take-picture.ts'
import { plainText } from '../search/plain-text.ts'
import type { Service } from '../topics.ts'
import type { Article } from './records.ts'
import { articleCard, articleView, likeView } from './views.ts'

/** The blog's pictures have their own folder, so that a name sent by a client can't reach other files. */
const FOLDER = 'blog'
/**
 * Passed only for covers. Pictures inside the text go through `takePicture` without a limit from
 * here.
 */
const MAX_COVER_MEGABYTES = 10
const LIKES_A_MINUTE = 60

/**
 * The title is trimmed before its length is checked, so one made of spaces is refused. The text is
 * kept untrimmed, but needs at least one visible character. A cover such as `photo-1.webp` passes,
 * while `../photo.webp` fails because neither a slash nor a second dot is allowed.
 */
const draft = z.object({
  title: z.string().trim().min(1).max(200),
  markdownBody: z.string().max(500_000).regex(/\S/, 'Nothing is written yet'),
  coverImageFileName: z.string().regex(/^[\w-]+\.\w+$/, 'Not the name of a stored picture'),
})
/**
 * An edit still has to send the title and the text. Only the picture may be left out, which keeps
 * the present one.
 */
const changes = draft.partial({ coverImageFileName: true })

/**
 * `RECENT` calls all articles equal. Sorting is stable, so they stay in the order in which
 * `published` gave them. Numeric comparison puts "Part 2" before "Part 10".
 */
const orders: Readonly<Record<string, (a: Article, b: Article) => number>> = {
  RECENT: () => 0,
  ALPHABETICAL: (a, b) => a.title.localeCompare(b.title, 'en', { numeric: true }),
}

const addressOf = ({ socket }: IncomingMessage) => socket.remoteAddress ?? ''

/**
 * `wanted` must already have gone through `plainText`, as in the browse route, or the two sides
 * would be compared in different forms.
 */
const fits = (wanted: string, { title, markdownBody }: Article) =>
  [title, markdownBody].some((text) => plainText(text).includes(wanted))

export function articleRoutes(service: Service): Route[] {
  const { articles, files, notifications, people, uploads } = service
  // Finds the article that an earlier request with the same key has made. This works only because
  // `add` stores the key with the article.
  const madeOnce = createOnce(articles.madeBy)

  // Turns a client's file name into the stored path. A file that is missing or has no size is
  // refused with a 400, so no article is saved with a cover that never arrived.
  async function coverNamed(name: string) {
    const cover = `${FOLDER}/${name}`
    if (!(await files.sizeOf(cover))) throw new Refusal(400, 'NO_COVER', 'This picture has not arrived')
    return cover
  }

  // Sends one notification for each player card. Only an approval leads here, so publishing an
  // archived article again announces nothing.
  function announce({ title, slug }: Article) {
    const news = { notice: 'articlePublished', values: { title }, path: `/resources/${slug}` } as const
    for (const { userId } of people.cards()) notifications.notify(userId, { type: 'NEWS_ARTICLE', ...news })
  }

  const access = 'media'
  return [
    ...readerRoutes(service),
    route('POST /api/blog/posts/images', { access, perMinute: 60 }, async ({ player, form }) =>
      reply(201, files.lastingAddress(await takePicture(uploads, player, await form(), { folder: FOLDER }))),
    ),
    route('POST /api/blog/posts/cover-image', { access, perMinute: 60 }, async ({ player, form }) =>
      reply(
        201,
        basename(
          await takePicture(uploads, player, await form(), { maxMegabytes: MAX_COVER_MEGABYTES, folder: FOLDER }),
        ),
      ),
    ),
    route('POST /api/blog/posts', { access, body: draft }, async (call) => {
      // The file name is split off because the record stores the full path as `cover`.
      const { coverImageFileName, ...text } = call.body
      const made = await madeOnce(call, async (requestKey) =>
        articles.add(call.player, { ...text, cover: await coverNamed(coverImageFileName), requestKey }),
      )
      return reply(201, articleView(service, made))
    }),
    route('GET /api/blog/posts/:id/edit', { access }, ({ player, params }) =>
      articleView(service, articles.findToEdit(player, params.id)),
    ),
    route('PATCH /api/blog/posts/:id', { access, body: changes }, async ({ player, params, body }) => {
      const { coverImageFileName: name, ...text } = body
      // Stays undefined if no picture was named, and the spread below then leaves the stored cover
      // alone.
      const cover = name && (await coverNamed(name))
      // Found only after the wait for the picture check. Nothing is awaited between finding and
      // editing, so a change made during that wait isn't overwritten with an older copy.
      const found = articles.findToEdit(player, params.id)
      return articleView(service, articles.edit(found, { ...text, ...(cover && { cover }) }))
    }),
    route('GET /api/blog/posts/my', { access }, ({ player, query }) =>
      pageOf(sorted(articles.ownedBy(player), query), query, (each) => articleCard(service, each)),
    ),

    route('GET /api/blog/posts', { access: 'admin' }, ({ query }) => {
      const status = query.get('status')
      // Without a status all articles are listed, and a status that no article has gives an empty
      // list.
      const wanted = articles.all().filter((each) => !status || each.status === status)
      return pageOf(sorted(wanted, query), query, (each) => articleCard(service, each))
    }),
    route('GET /api/blog/posts/:id', { access }, ({ player, params }) =>
      articleView(service, articles.findFor(player, params.id)),
    ),
    route(
      'PATCH /api/blog/posts/:id/status',
      { access: 'admin', body: z.object({ status: z.enum(['APPROVED', 'DENIED']) }) },
      ({ player, params, body }) => {
        // Throws if the article is already decided, so the announcement below can't go out twice
        // for the same approval.
        const decided = articles.decide(articles.findFor(player, params.id), body.status)
        if (decided.status === 'APPROVED') announce(decided)
        return articleView(service, decided)
      },
    ),
    route(
      'PATCH /api/blog/posts/archive',
      { access: 'admin', body: z.object({ postIds: z.array(z.string()).min(1).max(100), archived: z.boolean() }) },
      ({ body: { postIds, archived } }) => {
        // The filter also does the work: each call changes an article and tells whether that
        // succeeded. Articles that can't be changed don't stop the others.
        const updatedIds = postIds.filter((id) => articles.setArchived(id, archived))
        // An id sent twice fails the second time, but counts as updated. For `a, a` the answer is
        // one updated id and none skipped.
        return { updatedIds, skippedIds: postIds.filter((id) => !updatedIds.includes(id)) }
      },
    ),
  ]
}

/** What everybody can do with public articles. Only bookmarks need an account. */
function readerRoutes(service: Service): Route[] {
  const { articles } = service
  return [
    route('GET /api/community/browse/articles', { access: 'anyone' }, ({ query, request }) => {
      const wanted = plainText(query.get('search')?.trim() ?? '')
      const order = orders[query.get('sort') ?? ''] ?? orders['RECENT']
      // Filtering keeps the newest-first order, on which the `RECENT` comparison relies.
      const found = articles.published().filter((each) => fits(wanted, each))
      return pageOf(found.toSorted(order), query, (each) => articleCard(service, each, addressOf(request)))
    }),
    route('GET /api/blog/posts/slug/:slug', { access: 'anyone' }, ({ params }) =>
      articleView(service, articles.findBySlug(params.slug)),
    ),
    route('GET /api/blog/posts/:id/like/status', { access: 'anyone' }, ({ params, request }) =>
      likeView(articles.findFor(undefined, params.id), addressOf(request)),
    ),
    route('POST /api/blog/posts/:id/like', { access: 'anyone', perMinute: LIKES_A_MINUTE }, ({ params, request }) => {
      // The same address is used for toggling and for the view, so the answer shows the state
      // after the change. The article is looked up without a viewer, so only public ones can be
      // liked, even by their authors.
      const address = addressOf(request)
      return likeView(articles.toggleLike(articles.findFor(undefined, params.id), address), address)
    }),

    route('GET /api/blog/bookmarks', { access: 'player' }, ({ player, query, request }) =>
      pageOf(articles.bookmarkedBy(player), query, (each) => articleCard(service, each, addressOf(request))),
    ),
    route('GET /api/blog/posts/:id/bookmark/status', { access: 'player' }, ({ player, params }) => ({
      bookmarked: articles.isBookmarked(player, articles.findFor(player, params.id)),
    })),
    route('POST /api/blog/posts/:id/bookmark', { access: 'player', body: z.object({}) }, ({ player, params }) => {
      // Looking the article up first prevents bookmarks of articles that the player can't read.
      // The removal below skips this, so a bookmark can be dropped after its article has
      // disappeared.
      articles.setBookmarked(player, articles.findFor(player, params.id).id, true)
      return { bookmarked: true }
    }),
    route('DELETE /api/blog/posts/:id/bookmark', { access: 'player' }, ({ player, params }) =>
      articles.setBookmarked(player, params.id, false),
    ),
  ]
}

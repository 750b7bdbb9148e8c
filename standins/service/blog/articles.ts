/*
 * Keeps the blog's articles and bookmarks in two store tables and decides who may read or change
 * them. An article enters as pending through `add`, `decide` approves or denies it, and
 * `setArchived` moves it between approved and archived. `findFor`, `findBySlug` and `findToEdit`
 * refuse an article that the viewer may not read, while `get` and `all` hand out records
 * unchecked. `edit`, `decide` and `toggleLike` build a whole new record from the article passed
 * in, so callers must pass one that they have just found.
 */
import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import { Refusal, forbidden, notFound } from '../http/refusal.ts'
import type { ContentReports } from '../moderation/content-reports.ts'
import type { Player, Viewer } from '../people/records.ts'
import { isStaff } from '../people/staff.ts'
import type { Article, Bookmark } from './records.ts'
import { sampleArticles } from './samples.ts'
import { slugOf } from './slug.ts'

export type Articles = ReturnType<typeof createArticles>
/**
 * What a writer may set. `cover` is the stored path including its folder, not the bare file name
 * that a client sends.
 */
type Draft = Pick<Article, 'title' | 'markdownBody' | 'cover'>

interface ArticlesOptions {
  store: Store
  contentReports: ContentReports
  now: () => number
}

/** No article can have this slug, because the list of bookmarks has that address. */
const TAKEN_SLUG = 'bookmarks'

/**
 * Falls back to the writing time for articles without an approval. Comparing the texts sorts by
 * time only because both are ISO timestamps in the same format.
 */
const newestFirst = (articles: readonly Article[]) =>
  articles.toSorted((a, b) => (b.approvedAt ?? b.createdAt).localeCompare(a.approvedAt ?? a.createdAt))

const isOwn = (viewer: Viewer, { authorId }: Article) => viewer?.userId === authorId

/** The Kestova blog. Authors write articles, an admin approves them, and everybody can read them. */
export function createArticles({ store, contentReports, now }: ArticlesOptions) {
  const articles = store.table<Article>('blog-articles', ({ id }) => id, sampleArticles)
  // `isBookmarked` builds this same key by hand, so the two must change together.
  const bookmarks = store.table<Bookmark>('blog-bookmarks', ({ userId, articleId }) => `${userId} ${articleId}`)
  const timestamp = () => new Date(now()).toISOString()

  // Being taken down is checked apart from being withheld: authors lose sight of their article
  // only when it is taken down, the public already when it is withheld.
  const isTakenDown = ({ id }: Article) => contentReports.isTakenDown('BLOG_POST', id)
  const isPublic = ({ id, status }: Article) => status === 'APPROVED' && !contentReports.isWithheld('BLOG_POST', id)

  // Admins read everything. An author's own denied article is readable to them, but to another
  // player it is not, because it isn't approved.
  const mayRead = (viewer: Viewer, article: Article) =>
    isStaff('admin', viewer) || (isOwn(viewer, article) ? !isTakenDown(article) : isPublic(article))

  // Unreadable and nonexistent articles give the same answer, so a caller can't learn that a
  // hidden one exists. Without a viewer, only public articles are found.
  function find(isWanted: (article: Article) => boolean, viewer?: Viewer) {
    const found = articles.find(isWanted)
    if (!found || !mayRead(viewer, found)) throw notFound('article')
    return found
  }
  const findFor = (viewer: Viewer, id: string) => find((article) => article.id === id, viewer)

  // A second article called "Our first hundred days" gets `our-first-hundred-days-` and the first
  // eight characters of its id. The id must therefore exist before the slug is made.
  function freeSlug(title: string, id: string) {
    const slug = slugOf(title)
    const isTaken = slug === TAKEN_SLUG || articles.find((article) => article.slug === slug)
    return isTaken ? `${slug}-${id.slice(0, 8)}` : slug
  }

  return {
    /**
     * Finds an article for a player. Its author and admins find it in any state, everybody else only if it is public.
     */
    findFor,
    // Applies no reading rule, so whoever calls this has to decide whether the article may be
    // shown.
    get: (id: string) => articles.get(id),
    // Passes no viewer, so even authors and admins can't open an unpublished article by its slug.
    findBySlug: (slug: string) => find((article) => article.slug === slug),
    // Gives undefined instead of throwing when the article is missing or not public.
    findPublished: (id: string) => articles.find((article) => article.id === id && isPublic(article)),
    /** Newest first. */
    published: () => newestFirst(articles.filter(isPublic)),
    all: () => articles.all(),
    // Includes pending, denied and archived articles, so that authors can follow what became of
    // them.
    ownedBy: (player: Player) => articles.filter((article) => isOwn(player, article) && !isTakenDown(article)),

    madeBy: (requestKey: string) => articles.find((article) => article.requestKey === requestKey),
    add(player: Player, draft: Draft & Pick<Article, 'requestKey'>) {
      const id = randomUUID()
      return articles.put({
        ...draft,
        id,
        slug: freeSlug(draft.title, id),
        authorId: player.userId,
        status: 'PENDING',
        createdAt: timestamp(),
        approvedAt: null,
        likerAddresses: [],
        crowdLikes: 0,
      })
    },
    /** Published articles can be edited by the whole team, unpublished ones only by their author. */
    findToEdit(player: Player, id: string) {
      // Throws not found for an article that this player can't read.
      const found = findFor(player, id)
      const mayEdit = isStaff('admin', player) || isOwn(player, found) || found.status === 'APPROVED'
      if (!mayEdit) throw forbidden('This article is somebody else’s')
      return found
    },
    /** The slug never changes, so that links keep working. */
    edit(article: Article, changes: Partial<Draft>) {
      // Denied and archived articles stay as they are. An edit keeps the status, so a published
      // article remains public without a new approval.
      if (article.status !== 'PENDING' && article.status !== 'APPROVED')
        throw new Refusal(409, 'NOT_EDITABLE', 'Only pending and published articles can be changed')
      return articles.put({ ...article, ...changes })
    },
    decide(article: Article, status: 'APPROVED' | 'DENIED') {
      // The first decision stands: a second admin gets a 409, and the approval time isn't
      // overwritten.
      if (article.status !== 'PENDING') throw new Refusal(409, 'DECIDED', 'Somebody has decided this already')
      return articles.put({ ...article, status, approvedAt: status === 'APPROVED' ? timestamp() : null })
    },
    /** Archives a published article, or publishes it again. Returns whether that was possible. */
    setArchived(id: string, isArchived: boolean) {
      const [from, to] = isArchived ? (['APPROVED', 'ARCHIVED'] as const) : (['ARCHIVED', 'APPROVED'] as const)
      // The status is compared first, so an unknown id or an article in another state is left
      // untouched. Only the new status is handed over, not a new approval time.
      return articles.get(id)?.status === from && articles.change(id, { status: to }) !== undefined
    },

    toggleLike(article: Article, address: string) {
      // If removing the address shortens the list, it was there and the like is withdrawn. With
      // likers `a` and `b`, toggling `b` leaves `a`, and toggling `b` again adds it at the end.
      const others = article.likerAddresses.filter((each) => each !== address)
      const isLiked = others.length < article.likerAddresses.length
      return articles.put({ ...article, likerAddresses: isLiked ? others : [...others, address] })
    },

    isBookmarked: ({ userId }: Player, { id }: Article) => bookmarks.get(`${userId} ${id}`) !== undefined,
    setBookmarked({ userId }: Player, articleId: string, isWanted: boolean) {
      // The time is stored because `bookmarkedBy` sorts by it, not by the age of the article.
      if (isWanted) bookmarks.put({ userId, articleId, createdAt: timestamp() })
      else bookmarks.remove((each) => each.userId === userId && each.articleId === articleId)
    },
    /** The latest bookmark comes first. */
    bookmarkedBy: ({ userId }: Player) =>
      bookmarks
        .filter((each) => each.userId === userId)
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))
        .flatMap(({ articleId }) => articles.get(articleId) ?? [])
        .filter(isPublic),

    forget(player: Player) {
      // The ids are collected before the articles are removed, because other players' bookmarks of
      // these articles have to go too and can only be recognised by id.
      const gone = new Set(articles.filter((article) => isOwn(player, article)).map(({ id }) => id))
      articles.remove(({ id }) => gone.has(id))
      bookmarks.remove(({ userId, articleId }) => userId === player.userId || gone.has(articleId))
    },
  }
}

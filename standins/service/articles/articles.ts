/*
 * Keeps the articles of the blog in a table of the store, keyed by id and supplied with samples,
 * and prepares them for display. Records hold only a file path and an author id; the view turns
 * these into a link and a name.
 */
import type { Store } from '../data/store.ts'
import { notFound } from '../http/refusal.ts'
import type { Files } from '../media/files.ts'
import type { People } from '../people/people.ts'
import { idOf } from '../people/samples.ts'

/** A text of the Kestova blog. */
export interface Article {
  id: string
  slug: string
  title: string
  cover: string
  authorId: string
  readMinutes: number
}

/**
 * The position gives an article its id, so a new sample belongs at the end; inserted earlier, it
 * would shift the ids after it.
 */
const samples: readonly [title: string, cover: string, author: string, minutes: number][] = [
  ['The half minute that you almost missed', 'emberwake-1', 'Kestrel', 4],
  ['Five clips that made our whole office shout', 'quorum-2', 'Kestrel', 3],
  ['How to trim a clip so that people watch the end', 'driftline-2', 'IlseVanDoorn', 6],
  ['Playing with friends who are twelve hours away', 'saltmere-2', 'Käthe', 7],
  ['Sound first: why your best moments are loud', 'gloamwood-1', 'okto_9', 5],
  ['What a losing streak taught us about captions', 'derby-1', 'pipsqueak', 2],
]

/**
 * Each run of characters other than a to z becomes one hyphen in the slug, so "Sound first: why"
 * begins "sound-first-why".
 */
const sampleArticles = (): Article[] =>
  samples.map(([title, cover, author, readMinutes], index) => ({
    id: `article-${index + 1}`,
    slug: title.toLowerCase().replaceAll(/[^a-z]+/g, '-'),
    title,
    cover: `pictures/${cover}.webp`,
    authorId: idOf(author),
    readMinutes,
  }))

export type Articles = ReturnType<typeof createArticles>

export function createArticles({ store, files, people }: { store: Store; files: Files; people: People }) {
  const articles = store.table<Article>('articles', ({ id }) => id, sampleArticles)

  return {
    // Leaves a missing article to the caller, whereas `find` throws the refusal itself.
    get: (id: string) => articles.get(id),
    find(id: string) {
      const found = articles.get(id)
      if (!found) throw notFound('article')
      return found
    },
    // The cover path and author id are taken out of the result and replaced. An author without a
    // card gives null as the name.
    view: ({ cover, authorId, ...article }: Article) => ({
      ...article,
      coverImageLink: files.address(cover),
      authorName: people.card(authorId)?.displayName ?? null,
    }),
  }
}

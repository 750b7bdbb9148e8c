/*
 * Shapes stored articles for clients: as a card in lists, as a full article with rendered text,
 * and as a short feed entry. The full view extends the card, and the card takes its likes from
 * `likeView`, so the numbers agree everywhere. The stored article is never changed here.
 */
import { basename } from 'node:path'
import { parseMarkdown } from '../../../shared/markdown/parse-markdown.ts'
import type { Service } from '../topics.ts'
import { excerptOf, readMinutesOf } from './article-text.ts'
import type { Article } from './records.ts'

type Topics = Pick<Service, 'files' | 'people'>

/**
 * A sample with 48 crowd likes and two likers shows 50.
 */
const likesOf = ({ likerAddresses, crowdLikes }: Article) => likerAddresses.length + crowdLikes

export const likeView = (article: Article, address: string) => ({
  likeCount: likesOf(article),
  liked: article.likerAddresses.includes(address),
})

/** An article as lists show it. `address` is the reader's, to know whether they have liked it. */
export function articleCard({ files, people }: Topics, article: Article, address = '') {
  // The author's id is taken out to look up the owner's card and isn't sent by itself. The cover
  // leaves as a bare file name, the form in which the edit route expects it back.
  const { id, slug, title, markdownBody, cover, authorId, status, createdAt, approvedAt } = article
  const { likeCount, liked } = likeView(article, address)
  return {
    id,
    slug,
    title,
    excerpt: excerptOf(markdownBody),
    coverImageFileName: basename(cover),
    coverImageLink: files.address(cover),
    status,
    likeCount,
    likedByCurrentUser: liked,
    createdAt,
    approvedAt,
    owningUser: people.ownerCard(authorId),
  }
}

/** Inserts the address of this service into links to the sample pictures. */
const withPictures = ({ files }: Topics, markdown: string) =>
  markdown.replaceAll(/\]\((pictures\/[\w-]+\.webp)/g, (_, file: string) => `](${files.lastingAddress(file)}`)

export function articleView(topics: Topics, article: Article) {
  // Done before parsing, so that the Markdown and the HTML in the answer point to the same
  // pictures.
  const markdownBody = withPictures(topics, article.markdownBody)
  return { ...articleCard(topics, article), markdownBody, renderedHtml: parseMarkdown(markdownBody) }
}

export const articleInFeed = ({ files, people }: Topics, article: Article) => ({
  id: article.id,
  slug: article.slug,
  title: article.title,
  coverImageLink: files.address(article.cover),
  authorName: people.ownerCard(article.authorId).displayName,
  readMinutes: readMinutesOf(article.markdownBody),
})

/*
 * Builds the blog's sample articles from a table of titles and a folder of Markdown files.
 * `sampleArticles` gets the current time and counts back from it, so the samples keep their age
 * whenever the service starts. Titles must give different slugs, because the samples don't pass
 * through the check for taken ones.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { idOf } from '../people/samples.ts'
import type { Article } from './records.ts'
import { slugOf } from './slug.ts'

/**
 * A row without a status is an approved article.
 */
type Sample = [
  title: string,
  cover: string,
  author: 'Ada_Larke' | 'Kestrel',
  daysAgo: number,
  likes: number,
  status?: Article['status'],
]

/** The texts are in `texts/`, each in a file named after its slug. */
const samples: readonly Sample[] = [
  ['The half minute that you almost missed', 'emberwake-2', 'Ada_Larke', 0.4, 48],
  ['Five clips that made our whole office shout', 'quorum-1', 'Kestrel', 6, 131],
  ['How to trim a clip so that people watch the end', 'driftline-1', 'Ada_Larke', 13, 264],
  ['Playing with friends who are twelve hours away', 'saltmere-1', 'Ada_Larke', 27, 309],
  ['Sound first: why your best moments are loud', 'gloamwood-2', 'Kestrel', 41, 97],
  ['What a losing streak taught us about captions', 'derby-2', 'Ada_Larke', 58, 176],
  ['Driftline in four colours', 'driftline-2', 'Ada_Larke', 0.2, 0, 'PENDING'],
  ['One winter, one clip a night', 'longnight-2', 'Ada_Larke', 2, 0, 'PENDING'],
  ['Ten reasons why F7 is the best key', 'reach-1', 'Ada_Larke', 33, 0, 'DENIED'],
  ['Our first hundred days', 'debt-1', 'Kestrel', 410, 22, 'ARCHIVED'],
]

const DAY_MS = 24 * 3_600_000
/** The time between writing and approval. */
const REVIEW_DAYS = 0.1

export function sampleArticles(now: number): Article[] {
  // With 0.4 days, an article was written 34,560,000 milliseconds ago and approved 0.3 days ago.
  // An approved sample must therefore be older than `REVIEW_DAYS`, or its approval would lie in
  // the future.
  const at = (daysAgo: number) => new Date(now - daysAgo * DAY_MS).toISOString()
  // Ids follow the position in the table, so a row inserted in the middle renumbers all later
  // ones.
  return samples.map(([title, cover, author, daysAgo, crowdLikes, status = 'APPROVED'], index) => {
    // The slug also names the text file, so a new title needs a renamed file, or reading it
    // throws.
    const slug = slugOf(title)
    return {
      id: `article-${index + 1}`,
      slug,
      title,
      markdownBody: readFileSync(join(import.meta.dirname, 'texts', `${slug}.md`), 'utf8'),
      cover: `pictures/${cover}.webp`,
      authorId: idOf(author),
      status,
      createdAt: at(daysAgo),
      approvedAt: status === 'APPROVED' || status === 'ARCHIVED' ? at(daysAgo - REVIEW_DAYS) : null,
      likerAddresses: [],
      crowdLikes,
    }
  })
}

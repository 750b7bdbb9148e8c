import type { Post } from './records.ts'

/** The milder ones first. */
export const RATINGS = ['FRIENDLY', 'MATURE', 'INAPPROPRIATE'] as const
export type Rating = (typeof RATINGS)[number]

/** What the content scan makes of a post, until staff decide otherwise. */
export interface Scan {
  /** MATURE posts are for adults; INAPPROPRIATE ones wait for staff. */
  rating: Rating
  /** What it noticed. */
  labels: string
  scannedAt: string
}

/** The real scan looks at pictures, too; this one goes by the words. */
const SIGNS: readonly { label: string; rating: Rating; words: RegExp }[] = [
  { label: 'nudity', rating: 'INAPPROPRIATE', words: /\b(nsfw|nudes?|porn\w*)\b/i },
  { label: 'self-harm', rating: 'INAPPROPRIATE', words: /\b(kys|kill yourself)\b/i },
  { label: 'gore', rating: 'MATURE', words: /\b(gore|gory|decapitat\w+)\b/i },
  { label: 'gambling', rating: 'MATURE', words: /\b(casino|roulette|betting)\b/i },
]

type Words = Pick<Post, 'title' | 'caption'>

export function scanPost({ title = '', caption = '' }: Words, scannedAt: string): Scan {
  const found = SIGNS.filter(({ words }) => words.test(`${title} ${caption}`))
  const rating = RATINGS.findLast((each) => found.some((sign) => sign.rating === each)) ?? 'FRIENDLY'
  return { rating, labels: found.map(({ label }) => label).join(', '), scannedAt }
}

const severityOf = ({ rating }: Scan) => RATINGS.indexOf(rating)

/** What a post has after its words were changed: new ones may make the rating stricter, and never milder. */
export function scanEdit(post: Post, edit: Words, scannedAt: string): Scan {
  const scan = scanPost({ ...post, ...edit }, scannedAt)
  const known = Math.max(severityOf(post.scan), severityOf(scanPost(post, scannedAt)))
  return severityOf(scan) > known ? scan : post.scan
}

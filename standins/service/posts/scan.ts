import type { Post } from './records.ts'

/** From the mildest to the strictest. */
export const RATINGS = ['FRIENDLY', 'MATURE', 'INAPPROPRIATE'] as const
export type Rating = (typeof RATINGS)[number]

/** The result of the content scan, unless staff have changed it. */
export interface Scan {
  /** MATURE posts are only for adults; INAPPROPRIATE ones are hidden until staff have checked them. */
  rating: Rating
  /** What the scan has noticed. */
  labels: string
  scannedAt: string
}

/** A stand-in for the real scan, which also looks at pictures. This one only looks for words. */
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

/** The rating after an edit. New texts can make it stricter, but never milder. */
export function scanEdit(post: Post, edit: Words, scannedAt: string): Scan {
  const scan = scanPost({ ...post, ...edit }, scannedAt)
  const known = Math.max(severityOf(post.scan), severityOf(scanPost(post, scannedAt)))
  return severityOf(scan) > known ? scan : post.scan
}

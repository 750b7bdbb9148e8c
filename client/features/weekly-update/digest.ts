import type { NewsDigest } from '../../../shared/service/site.ts'
import { responseTo } from '../../core/service/ask.ts'
import { usable } from '../../core/service/needs.ts'
import type { ReadResult } from '../../core/service/page.ts'
import { readResult } from '../../core/service/quiet.ts'

export type { GeneralNews, NewsArticle, NewsDigest } from '../../../shared/service/site.ts'

const DIGEST = {
  articles: [{ articleId: '', title: '' }],
  coveredGameIds: [],
  generalNews: [{ url: '', title: '' }],
} as const
const REASONS: Readonly<Record<number, 'pending' | 'empty'>> = { 202: 'pending', 204: 'empty' }

/**
 * Reads the status of the answer, because there is no digest both while the service is writing it and before the first
 * one.
 */
export async function getLatestDigest(): Promise<ReadResult<NewsDigest, 'pending' | 'empty' | 'error'>> {
  const answer = await readResult(responseTo('GET /api/me/news-digest/latest', {}), 'Error fetching news digest:')
  if (answer.status !== 'ok') return answer
  const reason = REASONS[answer.data.status]
  if (reason) return { status: reason }
  const digest = usable(answer.data.data, DIGEST) as NewsDigest | undefined
  return digest ? { status: 'ok', data: digest } : { status: 'error' }
}

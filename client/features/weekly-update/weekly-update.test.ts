/*
 * Tests the choice of articles, the cutting of summaries and the building of sections as plain
 * functions, then the polling through the mounted page, with a fake service and fake timers.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { testI18n } from '../../test/i18n.ts'
import type { NewsArticle, NewsDigest } from './digest.ts'
import { articlesFor, cutSummary, newsletterOf } from './newsletter.ts'
import WeeklyUpdatePage from './WeeklyUpdatePage.vue'

const article = (title: string, more: Partial<NewsArticle> = {}): NewsArticle => ({
  articleId: title,
  title,
  url: 'https://news.test',
  source: 'STEAM',
  ...more,
})

test.each([
  ['ja-JP', 'Patch, 峠コース, 新船, 1.9'],
  ['zh-CN', 'Patch, 新船, 1.9'],
  ['en-US', 'Patch, 1.9'],
  ['ru', 'Патч, Patch, 1.9'],
])('%s readers get the articles that they can read', (locale, expected) => {
  // The first title mixes Han with Katakana. Katakana is tested first, so it counts as Japanese
  // and Chinese readers don't get it. "1.9" has no script and suits everyone.
  const articles = ['峠コース', '新船', 'Patch', 'Патч', '1.9'].map((title) => article(title))
  const titles = articlesFor(locale, articles).map(({ title }) => title)
  expect(titles.toSorted()).toEqual(expected.split(', ').toSorted())
})

// The limit is 280 characters. In the first text the last space before it is at 270, past the
// middle, so the cut falls there. In the second it is at 7, so the cut stays at 280: 8 characters
// and 272 more.
test.each([
  ['between two words', `${'a'.repeat(270)} ${'b'.repeat(29)}`, `${'a'.repeat(270)}…`],
  ['anywhere in Japanese', `Ver.1.2 ${'海'.repeat(300)}`, `Ver.1.2 ${'海'.repeat(272)}…`],
])('a summary ends %s', (_where, summary, expected) => {
  expect(cutSummary(summary)).toBe(expected)
})

test('each paragraph of the text knows its game', () => {
  const digest: NewsDigest = {
    generatedAt: '',
    isoWeek: '2026-W53',
    articles: [article('One', { externalGameId: 'game-1', gameTitle: 'Saltmere' })],
    prose: 'Hello.\n\n  Boats sail.\n',
    coveredGameIds: [null, 'game-1'],
    generalNews: [],
  }
  const sections = newsletterOf(digest, digest.articles)
  expect(sections.map(({ game, html }) => [game?.title, html])).toEqual([
    [undefined, 'Hello.'],
    ['Saltmere', 'Boats sail.'],
  ])
})

afterEach(() => vi.useRealTimers())

test('a digest that is being written is requested until it is ready, for at most three minutes', async () => {
  vi.useFakeTimers()
  const name = 'GET /api/me/news-digest/latest'
  const { answers, count } = fakeService({ [name]: 202 })
  const page = mount(WeeklyUpdatePage, { global: { plugins: [testI18n(), createPinia()] } })
  await vi.advanceTimersByTimeAsync(400_000)
  // One request at once and 60 more, 3 seconds apart, end after 180 seconds. The remaining time
  // would reveal any further request.
  expect([count(name), page.find('[role=alert]').exists()]).toEqual([61, true])

  answers[name] = 204
  await page.get('[role=alert] button').trigger('click')
  await flushPromises()
  expect(page.text()).toContain("still gathering this week's news")
})

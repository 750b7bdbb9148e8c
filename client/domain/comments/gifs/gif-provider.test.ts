import { expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { setConfig } from '../../../core/config.ts'
import { useGifProvider } from './gif-provider.ts'
import { useGifSearch } from './use-gif-search.ts'

function answerWith(...answers: (object | number)[]) {
  const names = ['serviceUrl', 'issuer', 'clientId', 'audience', 'siteUrl']
  const gifProvider = { address: 'https://gifs.test/api/v1', key: 'key' }
  setConfig({ ...Object.fromEntries(names.map((name) => [name, 'https://x.test'])), gifProvider })
  const asked: URL[] = []
  vi.stubGlobal('fetch', async (address: string) => {
    asked.push(new URL(address))
    const answer = answers[asked.length - 1] ?? 404
    return typeof answer === 'number' ? new Response(null, { status: answer }) : Response.json(answer)
  })
  return asked
}

const gif = (url: string) => ({ gif: { url, width: 20, height: 10 } })
const page = {
  result: true,
  data: {
    data: [
      { slug: 'cat', title: 'Cat', file: { md: gif('cat-md'), sm: gif('cat-sm') } },
      { slug: 'tiny', file: { xs: gif('tiny-xs') } },
      { file: { md: gif('nameless') } },
      { slug: 'empty', file: {} },
    ],
    has_next: true,
  },
}

test('a page holds what can be attached, each GIF with its small preview', async () => {
  const asked = answerWith(page)
  const size = { width: 20, height: 10 }
  expect(await useGifProvider().searchGifs('cat & dog', 2)).toEqual({
    status: 'ok',
    data: {
      gifs: [
        { slug: 'cat', title: 'Cat', url: 'cat-md', previewUrl: 'cat-sm', ...size },
        { slug: 'tiny', title: '', url: 'tiny-xs', previewUrl: 'tiny-xs', ...size },
      ],
      hasNext: true,
    },
  })
  expect(asked[0]?.pathname).toBe('/api/v1/key/gifs/search')
  expect(Object.fromEntries(asked[0]?.searchParams ?? [])).toMatchObject({ q: 'cat & dog', page: '2', per_page: '24' })
})

test.each([
  ['a server that fails once', [503, page], 'ok', 2],
  ['a server that fails', [503, 503, page], 'error', 2],
  ['a refusal', [{ result: false }, page], 'error', 1],
])('%s', async (_, answers, status, calls) => {
  vi.useFakeTimers()
  const asked = answerWith(...answers)
  const answer = useGifProvider().trendingGifs(1)
  await vi.advanceTimersByTimeAsync(500)
  expect((await answer).status).toBe(status)
  expect(asked).toHaveLength(calls)
})

test('a provider that repeats itself without end is not asked without end', async () => {
  vi.useFakeTimers()
  const asked = answerWith(page, page, page, page)
  const search = effectScope().run(() => useGifSearch(ref(true)))
  await vi.advanceTimersByTimeAsync(0)
  await search?.loadMore()
  expect([asked.length, search?.gifs.value.length, search?.state.isComplete]).toEqual([2, 2, true])
})

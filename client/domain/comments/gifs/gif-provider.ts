import { promiseTimeout } from '@vueuse/core'
import { useConfig } from '../../../core/config.ts'
import { failureText, path } from '../../../core/service/http.ts'
import type { ReadResult } from '../../../core/service/page.ts'
import { readStored, writeStored } from '../../../core/stored-values.ts'

const TIMEOUT_MS = 8000
const RETRY_MS = 500
const PER_PAGE = 24
const RATING = 'pg-13'
const CUSTOMER_KEY = 'kestova.klipy.customerId'

export interface Gif {
  readonly slug: string
  readonly title: string
  /** What is attached. */
  readonly url: string
  /** What the picker shows, and how large that is; 0 when unknown. */
  readonly previewUrl: string
  readonly width: number
  readonly height: number
}

export interface GifPage {
  readonly gifs: readonly Gif[]
  readonly hasNext: boolean
}

const SIZES = ['hd', 'md', 'sm', 'xs'] as const
type Size = (typeof SIZES)[number]
interface GifFile {
  readonly url?: string
  readonly width?: number
  readonly height?: number
}
interface GifAnswer {
  readonly slug?: string
  readonly title?: string
  readonly file?: Partial<Record<Size, { readonly gif?: GifFile } | null>>
}
interface PageAnswer {
  readonly result?: boolean
  readonly data?: { readonly data?: readonly GifAnswer[]; readonly has_next?: boolean }
}

let customer: string | undefined

/** Lets the provider tell browsers apart, and says nothing of who uses them. */
function customerId() {
  customer ??= readStored(CUSTOMER_KEY)
  if (!customer) {
    customer = crypto.randomUUID?.() ?? `k-${Math.random().toString(36).slice(2)}${Date.now().toString(36)}`
    writeStored(CUSTOMER_KEY, customer)
  }
  return customer
}

function toGif({ slug, title = '', file = {} }: GifAnswer): Gif[] {
  const firstOf = (...sizes: readonly Size[]) => sizes.map((size) => file[size]?.gif).find((gif) => gif?.url)
  const [attached, preview] = [firstOf('md', 'hd', 'sm', 'xs'), firstOf('sm', 'xs', 'md', 'hd')]
  if (!slug || !attached?.url || !preview?.url) return []
  const { url: previewUrl, width = 0, height = 0 } = preview
  return [{ slug, title, url: attached.url, previewUrl, width, height }]
}

/** Undefined when another try may help. */
export async function fetchGifPage(address: string): Promise<ReadResult<GifPage> | undefined> {
  try {
    const response = await fetch(address, { signal: AbortSignal.timeout(TIMEOUT_MS) })
    if (response.status >= 500) return undefined
    const { result, data } = response.ok ? ((await response.json()) as PageAnswer) : {}
    if (result !== true) return { status: 'error' }
    return { status: 'ok', data: { gifs: (data?.data ?? []).flatMap(toGif), hasNext: data?.has_next === true } }
  } catch (error) {
    console.error('Error fetching Klipy GIFs:', failureText(error))
    return undefined
  }
}

function addressOf(route: string) {
  const { address = '', key = '' } = useConfig().gifProvider ?? {}
  return `${address}${path`/${key}`}/gifs/${route}`
}

async function readPage(route: string, query: Record<string, string>): Promise<ReadResult<GifPage>> {
  const common = { customer_id: customerId(), per_page: String(PER_PAGE), rating: RATING }
  const address = `${addressOf(route)}?${new URLSearchParams({ ...query, ...common })}`
  const first = await fetchGifPage(address)
  if (first) return first
  await promiseTimeout(RETRY_MS)
  return (await fetchGifPage(address)) ?? { status: 'error' }
}

/** The outside service that finds GIFs; its pages count from 1. */
export const useGifProvider = () => ({
  trendingGifs: (page: number) => readPage('trending', { page: String(page) }),
  searchGifs: (text: string, page: number) => readPage('search', { q: text, page: String(page) }),
  /** The provider counts what is chosen. Nobody waits for it. */
  reportGifShare(slug: string) {
    const body = JSON.stringify({ customer_id: customerId() })
    const headers = { 'Content-Type': 'application/json' }
    fetch(addressOf(`share${path`/${slug}`}`), { method: 'POST', headers, body }).catch(() => {})
  },
})

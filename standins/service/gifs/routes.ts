/*
 * Serves a searchable list of GIFs and draws the files that the list links to. Each sprite is
 * paired with each move once, on loading, and the slug made there connects the rest: it goes into
 * the file's address and is taken apart again to measure or draw the picture. The API routes check
 * the key in their path, while the file route asks for none.
 */
import { z } from 'zod'
import { notFound } from '../http/refusal.ts'
import { HANDLED, reply, route, type Route } from '../http/router.ts'
import { GIF_KEY } from '../settings.ts'
import type { Service } from '../topics.ts'
import { drawGif, moves } from './draw.ts'
import { sprites } from './sprites.ts'

/** The width of a sprite's square in pixels, for each size of the GIF. */
const cells = { hd: 20, md: 14, sm: 10, xs: 6 } as const

interface Gif {
  slug: string
  title: string
  words: string
}

const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/** Sorted so that neighbours show different sprites. */
const gifs: readonly Gif[] = Object.keys(moves).flatMap((move) =>
  Object.entries(sprites).map(([sprite, { words }]) => ({
    slug: `${sprite}-${move}`,
    title: `${capital(sprite)} ${move}`,
    words: `${sprite} ${move} ${words}`,
  })),
)

/**
 * Gives undefined for the right key, so that `??` in the handlers goes on to the real answer.
 */
function refuseWrongKey(key: string) {
  return key === GIF_KEY ? undefined : reply(401, { result: false, errors: { message: ['The key is not valid'] } })
}

/** A stand-in for the provider of GIFs. Its answers have their own format, as it isn't part of the Kestova service. */
export function gifRoutes({ url }: Service): Route[] {
  // The move is the slug's second piece between hyphens, so a sprite's name must not contain one.
  // A move with a width of 2 becomes 40 pixels wide in hd and 12 in xs.
  function fileOf(slug: string, size: keyof typeof cells) {
    const move = moves[slug.split('-')[1] ?? '']
    const [width, height] = [(move?.width ?? 0) * cells[size], (move?.height ?? 0) * cells[size]]
    return { gif: { url: `${url}/gifs/files/${slug}${size === 'md' ? '' : `-${size}`}.gif`, width, height } }
  }

  function page(found: readonly Gif[], query: URLSearchParams) {
    // Zero or an unreadable number takes the default before the limits apply: `per_page=0` gives
    // 24, -5 gives 1 and 80 gives 50.
    const size = Math.min(Math.max(Number(query.get('per_page')) || 24, 1), 50)
    const number = Math.max(Number(query.get('page')) || 1, 1)
    const data = found.slice((number - 1) * size, number * size).map(({ slug, title }) => ({
      slug,
      title,
      file: { hd: fileOf(slug, 'hd'), md: fileOf(slug, 'md'), sm: fileOf(slug, 'sm'), xs: fileOf(slug, 'xs') },
    }))
    return {
      result: true,
      data: { data, current_page: number, per_page: size, has_next: number * size < found.length },
    }
  }

  return [
    route(
      'GET /gifs/api/v1/:key/gifs/trending',
      { access: 'anyone' },
      ({ params, query }) => refuseWrongKey(params.key) ?? page(gifs, query),
    ),
    route('GET /gifs/api/v1/:key/gifs/search', { access: 'anyone' }, ({ params, query }) => {
      const wanted = (query.get('q') ?? '').toLowerCase().split(/\s+/).filter(Boolean)
      // A word also matches inside a longer one, and a query without words finds all GIFs. Only
      // the query is put in small letters here, so `words` has to be in them already.
      const found = gifs.filter(({ words }) => wanted.every((word) => words.includes(word)))
      return refuseWrongKey(params.key) ?? page(found, query)
    }),
    route(
      'POST /gifs/api/v1/:key/gifs/share/:slug',
      { access: 'anyone', body: z.object({ customer_id: z.string().min(1).max(100) }) },
      ({ params }) => {
        const isKnown = gifs.some(({ slug }) => slug === params.slug)
        return refuseWrongKey(params.key) ?? (isKnown ? { result: true } : reply(404, { result: false }))
      },
    ),
    route('GET /gifs/files/:file', { access: 'anyone' }, ({ params, response }) => {
      // The name `a-b-sm.gif` gives a, b and sm; `a-b.gif` has no size and falls back to md, as
      // `fileOf` leaves that one out.
      const [, sprite = '', move = '', size = 'md'] = /^(\w+)-(\w+?)(?:-(hd|sm|xs))?\.gif$/.exec(params.file) ?? []
      const gif = drawGif(sprite, move, cells[size as keyof typeof cells])
      if (!gif) throw notFound('picture')
      response.writeHead(200, { 'Content-Type': 'image/gif', 'Cache-Control': 'max-age=86400' }).end(gif)
      return HANDLED
    }),
  ]
}

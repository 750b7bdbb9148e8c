import { notFound } from '../http/refusal.ts'
import { HANDLED, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { PICTURES, sendClientPage } from './client-page.ts'
import { createLinkPreviews } from './previews.ts'

/** The pages that players send each other links to, and the pictures that chats show for them. */
export function linkPreviewRoutes(service: Service): Route[] {
  const previews = createLinkPreviews(service)

  return previews.pages.flatMap((page) => [
    route(`GET ${page}`, { access: 'anyone' }, async (call) => {
      const { params, query } = call
      // Posts open on their author's profile, whose address then names them.
      const postId = page === '/profile/:id' && query.get('post')
      const post = postId ? await previews.find('/posts/:id', postId, 'text') : undefined
      return sendClientPage(service, call, post ?? (await previews.find(page, params.id, 'text')))
    }),
    /** Chats keep this address for years, so it leads to an address of the moment if a guest may still see the page. */
    route(`GET ${PICTURES}${page}`, { access: 'anyone' }, async ({ params, response }) => {
      const { image } = (await previews.find(page, params.id, 'picture')) ?? {}
      if (!image?.startsWith(`${service.url}/storage/`)) throw notFound('picture')
      response.writeHead(302, { Location: image.slice(service.url.length), 'Cache-Control': 'no-store' }).end()
      return HANDLED
    }),
  ])
}

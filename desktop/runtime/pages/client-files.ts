import { extname, join, resolve, sep } from 'node:path'
import type { PageRequest } from '../runtime.ts'
import { fileResponse } from './file-response.ts'

/** Where the client's pages come from: its built files, or the server that builds them while someone works on them. */
export type ClientSource = { folder: string } | { devServer: string }

export type ClientAnswer = (request: PageRequest) => Promise<Response>

const notFound = () => new Response('Not found', { status: 404 })

/** Answers the client's built files. Every route of the client is its index page, so that it survives a reload. */
function serveFolder(folder: string): ClientAnswer {
  const root = resolve(folder)

  return async (request) => {
    const path = resolve(root, `.${sep}${request.path.replace(/^\/+/, '')}`)
    if (path !== root && !path.startsWith(root + sep)) return notFound()
    if (request.path.includes('\0')) return notFound()

    // Built files carry their content's hash in their name.
    const hashed = path.startsWith(join(root, 'assets') + sep)
    const caching = { 'cache-control': hashed ? 'public, max-age=31536000, immutable' : 'no-cache' }
    const file = path === root ? undefined : await fileResponse(path, request, caching)
    if (file) return file
    // A path such as "/mr.smith" may be a page or a file. The browser's `Accept` header tells which.
    const isPage = request.headers.get('accept')?.includes('text/html')
    if (!isPage && extname(path) !== '' && path !== root) return notFound()
    return (await fileResponse(join(root, 'index.html'), request, caching)) ?? notFound()
  }
}

function forwardTo(devServer: string): ClientAnswer {
  return async ({ url, method, headers, signal }) => {
    const passed = new Headers(headers)
    for (const name of ['host', 'connection', 'proxy-connection', 'cookie']) passed.delete(name)
    passed.set('accept-encoding', 'identity')
    return fetch(new URL(url.pathname + url.search, devServer), { method, headers: passed, signal, redirect: 'manual' })
  }
}

export const createClientAnswer = (source: ClientSource): ClientAnswer =>
  'folder' in source ? serveFolder(source.folder) : forwardTo(source.devServer)

import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { contentTypeOf } from '../../../shared/content-types.ts'
import { escapeMarkup } from '../../../shared/escape-markup.ts'
import { shortLine } from '../../../shared/short-line.ts'
import { Refusal } from '../http/refusal.ts'
import { HANDLED, type Call, type Handled } from '../http/router.ts'
import type { Service } from '../topics.ts'
import type { LinkPreview } from './previews.ts'

/** Below it are the pictures of all pages, each at the page's own path. */
export const PICTURES = '/link-pictures'

const [MOST_TITLE_LETTERS, MOST_DESCRIPTION_LETTERS] = [100, 200]

/**
 * The origin under which the reader has reached the service. A proxy's must be one of the site's, which also tells its
 * protocol: headers that a proxy adds could come from anybody.
 */
function originOf({ headers }: IncomingMessage, siteOrigins: readonly string[]): string {
  const asked = new URL(`http://${headers.host}`)
  return siteOrigins.map((each) => new URL(each)).find(({ host }) => host === asked.host)?.origin ?? asked.origin
}

/** Changes the content of this tag in the page's head. */
const withTag = (page: string, name: string, content: string) =>
  page.replace(
    new RegExp(`(<meta\\s+(?:name|property)="${name}"\\s+content=")[^"]*`),
    (_, start: string) => start + escapeMarkup(content),
  )

function withPreview(page: string, { path, ...summary }: LinkPreview, origin: string) {
  const title = shortLine(summary.title, MOST_TITLE_LETTERS)
  const description = shortLine(summary.description, MOST_DESCRIPTION_LETTERS)
  const tags = {
    description,
    'og:title': title,
    'og:description': description,
    ...(summary.ogType && { 'og:type': summary.ogType }),
    ...(summary.image && { 'og:image': origin + PICTURES + path }),
  }
  return Object.entries(tags)
    .reduce((changed, [name, content]) => withTag(changed, name, content), page)
    .replace(/(?<=<title>)[^<]*/, () => escapeMarkup(`${title} · Kestova`))
}

/**
 * Sends the client. Programs that show links in chats run no scripts, so the head already says what is on the page;
 * without a preview, it describes Kestova.
 */
export async function sendClientPage(
  { settings }: Pick<Service, 'settings'>,
  { request, response }: Pick<Call, 'request' | 'response'>,
  preview?: LinkPreview,
): Promise<Handled> {
  const file = join(settings.clientFolder, 'index.html')
  if (!existsSync(file)) throw new Refusal(404, 'NOT_BUILT', 'The client is not built yet: run npm run build')
  const origin = originOf(request, settings.siteOrigins)
  const page = (await readFile(file, 'utf8')).replace(
    'property="og:image" content="/',
    (tag) => tag.slice(0, -1) + origin + '/',
  )
  response
    .writeHead(200, {
      'Content-Type': contentTypeOf(file),
      'X-Content-Type-Options': 'nosniff',
      'Cache-Control': 'no-cache',
    })
    .end(preview ? withPreview(page, preview, origin) : page)
  return HANDLED
}

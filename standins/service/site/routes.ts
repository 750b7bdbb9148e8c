/*
 * Answers requests for the web site: a few fixed pages, a configuration object and a style sheet
 * for the client, and the client itself. Addresses that name a file are first resolved by one
 * function that refuses whatever lies outside the intended folder. The route for all other paths
 * decides in steps: an existing file is sent, a missing file gets a refusal, a player's short
 * address leads to their profile, and the rest gets the client's page.
 */
import { existsSync, statSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { extname, join, resolve, sep } from 'node:path'
import { notFound } from '../http/refusal.ts'
import { HANDLED, route, type Route } from '../http/router.ts'
import { createCompressedFiles } from '../http/send-compressed.ts'
import { sendFile } from '../http/send-file.ts'
import { sendClientPage } from '../link-previews/client-page.ts'
import type { Service } from '../topics.ts'
import { RELAY_PAGE_POLICY } from './page-policy.ts'
import { ASSISTANT_CLIENT_ID, AUDIENCE, CLIENT_ID, GIF_KEY, PHONE_SCHEME } from '../settings.ts'

const SITE = join(import.meta.dirname, 'pages')
/**
 * Three levels up from this folder, which is where `node_modules` and `client` are found. Moving
 * this folder to another depth breaks the font and the theme.
 */
const PROJECT = resolve(import.meta.dirname, '..', '..', '..')
const FONT = join(
  PROJECT,
  'node_modules/@fontsource-variable/wix-madefor-display/files/wix-madefor-display-latin-wght-normal.woff2',
)

/** The first words of the client's own addresses. A player with such a name can only be found under `/profile/`. */
const CLIENT_PAGES = new Set(
  (
    'activities authorize blog captures careers clips community confirm-email content create-profile ' +
    'creators dashboard discover explore feed gallery gamejam-policy games hashtag login management mcp ' +
    'metrics notifications pathlume playlists posts privacy profile resources reviews support teams tos ' +
    'users'
  ).split(' '),
)

/**
 * Each name becomes a key of `links` in the configuration and also the first part of the host in
 * its address.
 */
const SOCIAL = ['x', 'instagram', 'youtube', 'tiktok', 'bluesky', 'linkedin', 'facebook']

/**
 * Each name serves as the address and, with `.html` added, as the file in `pages`, so the two must
 * stay equal.
 */
const PAGES = ['download', 'elsewhere', 'desktop-auth-callback', 'desktop-auth-signed-out'] as const
/** The phone and desktop apps use the file's name, so both addresses work. */
const RELAY_PAGE = ['youtube-embed', 'youtube-embed.html'] as const

/** The web site: its own few pages, and the client for ordinary browsers. */
export function siteRoutes(service: Service): Route[] {
  const { url, settings, people } = service
  const sendClient = createCompressedFiles()
  const pages = PAGES.map((page) =>
    route(`GET /${page}`, { access: 'anyone' }, (call) => sendFile(call, join(SITE, `${page}.html`))),
  )

  return [
    ...pages,
    ...RELAY_PAGE.map((page) =>
      route(`GET /${page}`, { access: 'anyone' }, (call) =>
        sendFile(call, join(SITE, 'youtube-embed.html'), { 'Content-Security-Policy': RELAY_PAGE_POLICY }),
      ),
    ),
    route('GET /kestova-config.json', { access: 'anyone' }, () => ({
      serviceUrl: url,
      issuer: `${url}/identity/`,
      clientId: CLIENT_ID,
      audience: AUDIENCE,
      siteUrl: url,
      phoneScheme: PHONE_SCHEME,
      analytics: { projectKey: 'kestova-local', ingestionUrl: `${url}/analytics` },
      gifProvider: { address: `${url}/gifs/api/v1`, key: GIF_KEY },
      links: {
        supportEmail: 'support@kestova.localhost',
        communityInvite: `${url}/elsewhere`,
        desktopDownload: `${url}/download`,
        appStore: `${url}/download`,
        playStore: `${url}/download`,
        merchShop: `${url}/elsewhere`,
        documentation: 'https://docs.kestova.example',
        buildRuns: 'https://builds.kestova.example',
        ...Object.fromEntries(SOCIAL.map((network) => [network, `https://${network}.example/kestova`])),
      },
      assistants: [{ serviceUrl: url, clientId: ASSISTANT_CLIENT_ID }],
    })),
    route('GET /site/theme.css', { access: 'anyone' }, async ({ response }) => {
      // Read again for each request, so a changed theme shows without a restart. If reading fails,
      // no header has been written yet.
      const theme = await readFile(join(PROJECT, 'client', 'theme.css'), 'utf8')
      // Replaces Tailwind's `@theme` by a selector, which turns the tokens into ordinary CSS variables.
      const css = theme.replaceAll(/@theme(?: inline)?/g, ':root')
      response.writeHead(200, { 'Content-Type': 'text/css' }).end(css)
      return HANDLED
    }),
    route('GET /site/madefor.woff2', { access: 'anyone' }, (call) => sendFile(call, FONT)),
    route('GET /site/:file', { access: 'anyone' }, (call) => sendFile(call, inside(SITE, call.params.file))),
    route('GET /api/:rest*', { access: 'anyone' }, () => {
      // Without this route, a mistyped endpoint would reach the client's route below and could be
      // answered with a page.
      throw notFound('endpoint')
    }),
    route('GET /:path*', { access: 'anyone' }, async (call) => {
      const { path } = call.params
      // `/index.html` is treated like the root, so that it doesn't go out as an ordinary file
      // further down.
      if (!path || path === 'index.html') return sendClientPage(service, call)
      const file = inside(settings.clientFolder, path)
      // Browsers may keep files under `assets/` for a year (365 × 86,400 seconds) without asking
      // again, so new content there needs a new name. Other files are checked with the service
      // before each use.
      const headers = { 'Cache-Control': path.startsWith('assets/') ? 'max-age=31536000, immutable' : 'no-cache' }
      // A folder such as `assets` exists too, but isn't a file, so it falls through to the rules
      // below.
      if (existsSync(file) && statSync(file).isFile()) return sendClient(call, file, headers)
      // All other addresses of pages belong to the client. Programs that preview links accept any type, so files are
      // recognised by their ending.
      if (extname(path) && !call.request.headers.accept?.includes('text/html')) throw notFound('file')
      // The short address of a shared profile, such as /Brandt.
      if (!CLIENT_PAGES.has(path.toLowerCase()) && people.idNamed(path)) {
        // The name is encoded because a header can't carry letters such as those in Yukimi_雪見.
        call.response.writeHead(302, { Location: `/profile/${encodeURIComponent(path)}?view=shared` }).end()
        return HANDLED
      }
      return sendClientPage(service, call)
    }),
  ]
}

/**
 * `resolve` works out `..` and lets an absolute path replace the folder, so the check is made on
 * the result. The separator matters: from `/a/pages`, the path `../pages-old/x` gives
 * `/a/pages-old/x`, which starts with `/a/pages` but not with `/a/pages/`. The folder must be
 * absolute and have no separator at its end, or every path is refused.
 */
function inside(folder: string, path: string): string {
  const file = resolve(folder, path)
  if (!file.startsWith(folder + sep)) throw notFound('file')
  return file
}

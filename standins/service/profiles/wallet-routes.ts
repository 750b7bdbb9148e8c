/*
 * Serves a page that offers two wallets and, for each of them, a page that shows the player's
 * card. All of them go through walletPage, which looks up the display name, lets a callback write
 * the HTML and sends it. The card's QR code holds the address of the profile, built from the
 * service's url and the name.
 */
import { escapeMarkup } from '../../../shared/escape-markup.ts'
import { renderSVG } from 'uqr'
import { notFound } from '../http/refusal.ts'
import { HANDLED, route, type Route } from '../http/router.ts'
import { HEAD } from '../site/html.ts'
import type { Service } from '../topics.ts'

const WALLETS = [
  ['wallet-pass', 'Apple Wallet'],
  ['google-wallet-pass', 'Google Wallet'],
] as const

/**
 * Escapes only the title. The content is inserted as markup, so callers must encode any value they
 * put into it.
 */
const page = (title: string, content: string) => `${HEAD}
<title>${escapeMarkup(title)} · Kestova</title>
</head>
<body>
  <main class="landing">
    <img class="mark" src="/site/mark.svg" alt="Kestova">
    <h1>${escapeMarkup(title)}</h1>${content}
  </main>
</body>
</html>`

/** A profile as a card for the wallet app of a phone. Phones open these addresses without signing in. */
export function walletRoutes({ url, people }: Service): Route[] {
  function nameOf(userId: string) {
    const player = people.card(userId)
    if (!player) throw notFound('player')
    return player.displayName
  }

  const walletPage = (path: 'wallet' | (typeof WALLETS)[number][0], write: (name: string, userId: string) => string) =>
    route(`GET /api/users/:userId/profile/${path}`, { access: 'anyone' }, ({ params: { userId }, response }) => {
      // The page is complete before the header is sent, so an unknown player still leads to a
      // proper "not found" answer.
      const content = write(nameOf(userId), userId)
      response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(content)
      return HANDLED
    })

  return [
    walletPage('wallet', (name, userId) => {
      const links = WALLETS.map(
        ([path, wallet]) =>
          `\n    <a class="next" href="/api/users/${encodeURIComponent(userId)}/profile/${path}">Add to ${wallet}</a>`,
      )
      return page(`${name} in your wallet`, `\n    <p>Choose the wallet of this phone.</p>${links.join('')}`)
    }),
    // Phones wouldn't accept a card signed by this computer, so a page shows its content instead.
    ...WALLETS.map(([path, wallet]) =>
      walletPage(path, (name) => {
        const code = renderSVG(`${url}/${encodeURIComponent(name)}`, { ecc: 'M', border: 2 })
        return page(
          name,
          `\n    <p>This is the card for ${wallet}. The local service can’t sign it.</p>\n    <div class="pass">${code}</div>`,
        )
      }),
    ),
  ]
}

import { z } from 'zod'
import { Refusal } from '../http/refusal.ts'
import { HANDLED, reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { mailboxPage } from './page.ts'

const email = z
  .string()
  .trim()
  .max(320)
  .regex(/^[^\s@]+@[^\s@.][^\s@]*\.[^\s@]*[^\s@.]$/, 'Not an email address')

/** Players' addresses, and the page on which their mail arrives. */
export function mailRoutes({ accountEmail, mailbox, notifications }: Service): Route[] {
  return [
    route('GET /mailbox', { access: 'anyone' }, ({ query, response }) => {
      response
        .writeHead(200, {
          'Content-Type': 'text/html; charset=utf-8',
          'Cache-Control': 'no-store',
          'Content-Security-Policy': "frame-ancestors 'none'",
          'Referrer-Policy': 'no-referrer',
        })
        .end(mailboxPage(mailbox.newestFirst(), query.get('to') ?? ''))
      return HANDLED
    }),
    route('GET /api/users/me/email', { access: 'player' }, ({ player }) => accountEmail.statusOf(player)),
    route(
      'PATCH /api/users/me/email',
      { access: 'player', body: z.object({ email }), perMinute: 5 },
      ({ player, body }) => accountEmail.ask(player, body.email),
    ),
    route(
      'POST /api/users/email/confirm',
      { access: 'anyone', body: z.object({ token: z.string().min(1) }) },
      ({ body }) => {
        const { userId } = accountEmail.confirm(body.token)
        notifications.signal(userId, 'USER_UPDATED')
      },
    ),
    route('POST /api/users/me/desktop-download-email', { access: 'player', perMinute: 3 }, ({ player }) => {
      if (!player.email) throw new Refusal(409, 'NO_EMAIL', 'This player has no confirmed address')
      mailbox.send(player.userId, player.email, {
        subject: 'Kestova for your PC',
        text: 'Open this on the computer that you play on. Kestova keeps the last half minute of every game there.',
        link: { label: 'Download for Windows', path: '/?landing=true' },
      })
      return reply(202)
    }),
  ]
}

/*
 * Connects the mail modules to their addresses. The two pages are open to guests and write their
 * response themselves, while the API routes return values for the router to send. Limits for each
 * minute are set here, and the daily ones for links in account-email.ts.
 */
import type { ServerResponse } from 'node:http'
import { z } from 'zod'
import { Refusal } from '../http/refusal.ts'
import { HANDLED, reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { desktopDownload } from './letters.ts'
import { mailboxPage, unsubscribePage } from './page.ts'

export const emailAddress = z
  .string()
  .trim()
  .max(320, { abort: true }) // the time to compare it grows with the square of its length
  .regex(/^[^\s@]+@[^\s@.][^\s@]*\.[^\s@]*[^\s@.]$/, 'Not an email address')

/** Mails contain texts by people, so the page that shows them can't run scripts. */
const PAGE_RULES = [
  "default-src 'none'",
  "style-src 'self'",
  "font-src 'self'",
  'img-src *',
  "form-action 'self'",
  "base-uri 'none'",
  "frame-ancestors 'none'",
].join('; ')

/**
 * The address of the unsubscribe page contains a token, so the browser is told not to pass it on
 * as a referrer and not to store the page.
 */
function sendPage(response: ServerResponse, page: string) {
  response
    .writeHead(200, {
      'Content-Type': 'text/html; charset=utf-8',
      'Cache-Control': 'no-store',
      'Content-Security-Policy': PAGE_RULES,
      'Referrer-Policy': 'no-referrer',
    })
    .end(page)
  return HANDLED
}

/** The players' addresses, and the page that shows their mail. */
export function mailRoutes({ accountEmail, circulars, mailbox }: Service): Route[] {
  // GET /unsubscribe just looks the token up, and the change is left to POST. A request without a
  // token is treated like one with an unknown token.
  return [
    route('GET /mailbox', { access: 'anyone' }, ({ query, response }) =>
      sendPage(response, mailboxPage(mailbox.newestFirst(), query.get('to') ?? '')),
    ),
    route('GET /unsubscribe', { access: 'anyone' }, ({ query, response }) =>
      sendPage(response, unsubscribePage(circulars.knows(query.get('token') ?? '') ? 'asks' : 'unknown')),
    ),
    route('POST /unsubscribe', { access: 'anyone' }, ({ query, response }) =>
      sendPage(response, unsubscribePage(circulars.end(query.get('token') ?? '') ? 'done' : 'unknown')),
    ),
    route('GET /api/users/me/email', { access: 'player' }, ({ player }) => accountEmail.statusOf(player)),
    route(
      'PATCH /api/users/me/email',
      { access: 'player', body: z.object({ email: emailAddress }), perMinute: 5 },
      ({ player, body }) => accountEmail.ask(player, body.email),
    ),
    route(
      'POST /api/users/email/confirm',
      { access: 'anyone', body: z.object({ token: z.string().min(1) }) },
      ({ body }) => accountEmail.confirm(body.token),
    ),
    route('POST /api/users/me/desktop-download-email', { access: 'player', perMinute: 3 }, ({ player }) => {
      // An address that still waits for its confirmation isn't in player.email, so it doesn't
      // count here.
      if (!player.email) throw new Refusal(409, 'NO_EMAIL', 'This player has no confirmed address')
      mailbox.send(player.userId, player.email, desktopDownload)
      return reply(202)
    }),
  ]
}

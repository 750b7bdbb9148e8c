/*
 * Takes in reports about failed clips from players and lets admins list, read, export and update
 * them. A report is stored through clipFailures and announced to the developers by mail; the
 * management routes read the same store and shape each report as a short summary, as a whole or as
 * Markdown.
 */
import { z } from 'zod'
import { itemsOf } from '../http/paging.ts'
import { HANDLED, checkBody, reply, route, type Route } from '../http/router.ts'
import { mailDevelopers } from '../mail/developer-mail.ts'
import type { Service } from '../topics.ts'
import { clipFailureMarkdown } from './clip-failure-markdown.ts'
import { primaryReasonOf, sentClipFailures, type ClipFailureReport } from './clip-failures.ts'

const newStatus = z.enum(['INVESTIGATING', 'RESOLVED'])

export function clipFailureRoutes(service: Service): Route[] {
  const { clipFailures, people } = service

  // The fields that the summary and the whole report share. The name is looked up at each call and
  // is undefined when there is no card for the player.
  const headOf = ({ reportId, status, userId, createdAt, note }: ClipFailureReport) => ({
    reportId,
    status,
    reportingUsername: people.card(userId)?.displayName,
    createdAt,
    note,
  })

  function summary(report: ClipFailureReport) {
    // The first event stands for the whole report here. The empty object keeps a report without
    // events from throwing, so its three facts are just undefined.
    const { appVersion, platform, runtime } = report.events[0] ?? {}
    const [primaryReason, eventCount] = [primaryReasonOf(report), report.events.length]
    return { ...headOf(report), primaryReason, eventCount, appVersion, platform, runtime }
  }

  // Names each field instead of spreading the event, because events can carry unknown fields from
  // the desktop, and those stay out of this answer. The export does list them. The log goes out as
  // JSON text, or as null when it is empty.
  const whole = (report: ClipFailureReport) => ({
    ...headOf(report),
    events: report.events.map((event) => ({
      eventId: event.id,
      reason: event.reason,
      occurredAt: event.occurredAt,
      detail: event.detail,
      game: event.game,
      clipLengthSeconds: event.clipLengthSeconds,
      captureHeight: event.captureHeight,
      clippingEnabled: event.clippingEnabled,
      recordMicrophone: event.recordMicrophone,
      bufferArmed: event.bufferArmed,
      clipsFolderFreeBytes: event.clipsFolderFreeBytes,
      osRelease: event.osRelease,
      logTail: event.logTail.length > 0 ? JSON.stringify(event.logTail) : null,
    })),
  })

  const access = 'admin'
  return [
    route(
      'POST /api/diagnostics/clip-failures',
      { access: 'player', body: sentClipFailures, perMinute: 10 },
      ({ player, body }) => {
        // Stored before the mail is sent, so that a failing mail can't lose the report.
        clipFailures.file(player, body)
        mailDevelopers(service, player.userId, {
          subject: 'New clip failure report',
          text: `${player.displayName} reported a clip that failed. ${body.note ?? ''}`.trim(),
          link: { label: 'Look at it', path: '/management?section=clipFailures' },
        })
        return reply(201)
      },
    ),
    route('GET /api/management/diagnostics/clip-failures', { access }, ({ query }) =>
      itemsOf(clipFailures.list(query.get('status'), query.get('reason')), query, summary),
    ),
    route('GET /api/management/diagnostics/clip-failures/reasons', { access }, clipFailures.reasons),
    route('GET /api/management/diagnostics/clip-failures/:reportId', { access }, ({ params }) =>
      whole(clipFailures.find(params.reportId)),
    ),
    route('PATCH /api/management/diagnostics/clip-failures/:reportId/status', { access }, ({ params, query }) => {
      // The status comes from the query, not from a body. NEW isn't among the accepted values, so
      // a report can't go back to it here, and a missing status is refused.
      const status = checkBody(newStatus, query.get('status'))
      return { status: clipFailures.setStatus(params.reportId, status).status }
    }),
    route('GET /api/management/diagnostics/clip-failures/:reportId/export', { access }, ({ params, response }) => {
      // The text is complete before the head is written, so an unknown report can still be
      // answered with an error. HANDLED is returned because the response has already been ended
      // here.
      const text = clipFailureMarkdown(clipFailures.find(params.reportId))
      response.writeHead(200, { 'Content-Type': 'text/markdown; charset=utf-8' }).end(text)
      return HANDLED
    }),
  ]
}

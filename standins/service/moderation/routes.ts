import { z } from 'zod'
import { Refusal, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { REPORTABLE, type ContentReport } from './content-reports.ts'

const report = z.object({
  targetType: z.enum(REPORTABLE),
  targetId: z.string().min(1).max(200),
  reportReason: z.enum([
    'SPAM',
    'CHEATING',
    'HARASSMENT_OR_BULLYING',
    'HATE_SPEECH',
    'SEXUAL_OR_EXPLICIT',
    'VIOLENCE_OR_THREATS',
    'SELF_HARM',
    'MISINFORMATION',
    'OTHER',
  ]),
  reportDescription: z.string().max(5000).nullish(),
})

/** Guests see posts and their comments, and may report these only. */
const guestReport = report.extend({ targetType: z.enum(['POST', 'COMMENT']) })

const decision = z.object({
  status: z.enum(['REVIEWING', 'RESOLVED', 'DISMISSED']),
  removeContent: z.boolean().default(false),
  note: z.string().max(2000).nullish(),
})

const REPORTS_A_MINUTE = 20

export function contentReportRoutes({ contentReports, targets }: Service): Route[] {
  function file(player: Player | undefined, reporterId: string, body: z.infer<typeof report>) {
    const { targetType, targetId, reportReason, reportDescription = null } = body
    const { ownerId } = targets.find(player, targetType, targetId)
    if (ownerId === player?.userId) throw new Refusal(400, 'YOURSELF', 'Nobody reports what is their own')
    if (contentReports.hasReported(reporterId, targetType, targetId)) {
      throw new Refusal(409, 'ALREADY_REPORTED', 'You have reported this already')
    }
    const { reportId } = contentReports.file({ targetType, targetId, reportReason, reportDescription, reporterId })
    return reply(201, { reportId })
  }

  function findOwn(player: Player, reportId: string): ContentReport {
    const found = contentReports.get(reportId)
    if (found?.reporterId !== player.userId) throw notFound('report')
    return found
  }

  return [
    route(
      'POST /api/content-reports',
      { access: 'player', body: report, perMinute: REPORTS_A_MINUTE },
      ({ player, body }) => file(player, player.userId, body),
    ),
    route(
      'POST /api/guest/reports',
      { access: 'visitor', body: guestReport, perMinute: REPORTS_A_MINUTE },
      ({ player, body, request }) => file(player, player?.userId ?? `guest ${request.socket.remoteAddress}`, body),
    ),
    route('DELETE /api/content-reports/:reportId', { access: 'player' }, ({ player, params }) => {
      const found = findOwn(player, params.reportId)
      if (found.status !== 'OPEN') throw new Refusal(409, 'ACTED_ON', 'A moderator has already looked at this report')
      contentReports.withdraw(found)
    }),
    route(
      'PATCH /api/content-reports/:reportId',
      { access: 'admin', body: decision },
      ({ params, body: { status, removeContent } }) => {
        const found = contentReports.get(params.reportId)
        if (!found) throw notFound('report')
        return contentReports.decide(found, { status, removed: removeContent })
      },
    ),
  ]
}

/*
 * Handles reports from filing to decision. Players and guests file through the same function,
 * which settles the target, turns down duplicates, stores the report and mails the developers. A
 * reporter can withdraw a report while it is open; staff list, read and decide them. A decision is
 * checked against what the moderator saw, stored, and then written to the moderation log.
 */
import { createHash } from 'node:crypto'
import { z } from 'zod'
import { pageOf } from '../http/paging.ts'
import { mailDevelopers } from '../mail/developer-mail.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { guestAt, REPORTABLE, type ContentKind, type ContentReport } from './content-reports.ts'
import { NO_CONTENT, ownerOf, reportedContent } from './reported-content.ts'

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

/** Guests can see posts and their comments, so they can only report these. */
const guestReport = report.extend({ targetType: z.enum(['POST', 'COMMENT']) })

/**
 * A client that sends "seen" is protected against overwriting somebody else's decision; without
 * it, the decision applies unconditionally.
 */
const decision = z.object({
  status: z.enum(['REVIEWING', 'RESOLVED', 'DISMISSED']),
  removeContent: z.boolean().default(false),
  note: z.string().max(2000).nullish(),
  seen: z.object({ status: z.string(), contentDeleted: z.boolean() }).optional(),
})

const REPORTS_A_MINUTE = 20
/** How much of the hash of a guest's address staff see: enough to recognise reports by the same person. */
const HASH_LETTERS = 8
/**
 * The logged actions for decisions that leave the content up. Removals get a name built from the
 * content type instead.
 */
const DECISIONS = { REVIEWING: 'REVIEW_REPORT', RESOLVED: 'RESOLVE_REPORT', DISMISSED: 'DISMISS_REPORT' } as const

/** Can't be taken down. Staff act on the player instead. */
const STAYING = new Set<ContentKind>(['USER_PROFILE'])

export function contentReportRoutes(service: Service): Route[] {
  const { contentReports, targets, people, sanctions, moderationLog } = service

  // Shared by both filing routes. The player is undefined for a guest, so the reporter's id is
  // passed separately and used for the duplicate check, the newcomer check and the mail.
  function file(player: Player | undefined, reporterId: string, body: z.infer<typeof report>) {
    const { targetType, reportReason, reportDescription = null } = body
    // If the lookup names an original, its id replaces the one sent. The duplicate check and the
    // stored report both use that id, so reports of several copies meet at one target.
    const { ownerId, originalId: targetId = body.targetId } = targets.find(player, targetType, body.targetId)
    if (ownerId === player?.userId) throw new Refusal(400, 'YOURSELF', 'Nobody reports what is their own')
    if (contentReports.hasReported(reporterId, targetType, targetId)) {
      throw new Refusal(409, 'ALREADY_REPORTED', 'You have reported this already')
    }
    const { reportId } = contentReports.file({
      targetType,
      targetId,
      reportReason,
      reportDescription,
      reporterId,
      isByNewcomer: people.isNewcomer(reporterId),
    })
    // Sent only after the report is stored, so refused reports cause no mail. Without a
    // description, trim drops the space left at the end: "Somebody reported a style pack."
    mailDevelopers(service, reporterId, {
      subject: `New report: ${nameOf(reportReason)}`,
      text: `Somebody reported a ${nameOf(targetType)}. ${reportDescription ?? ''}`.trim(),
      link: { label: 'Review it', path: '/management?section=moderationReview' },
    })
    return reply(201, { reportId })
  }

  function findOwn(player: Player, reportId: string): ContentReport {
    const found = contentReports.get(reportId)
    // An unknown report and somebody else's get the same answer, so a player can't find out which
    // report ids exist.
    if (found?.reporterId !== player.userId) throw notFound('report')
    return found
  }

  function find(reportId: string): ContentReport {
    const found = contentReports.get(reportId)
    if (!found) throw notFound('report')
    return found
  }

  // Gone means either that the lookup finds nothing or that the content still exists but is taken
  // down. Staff see the second kind's content together with contentDeleted.
  const isGone = (found: ContentReport) =>
    !reportedContent(service, found) || contentReports.isTakenDown(found.targetType, found.targetId)

  // Drops the internal fields and never passes on the raw reporterId. A reporter with a card is
  // shown as a player; an id without one is treated as a guest's and leaves only the start of its
  // hash.
  function view({ reporterId, removed: _removed, isByNewcomer: _isByNewcomer, ...fields }: ContentReport) {
    const reportingUser = people.card(reporterId)
    const isGuest = reporterId && !reportingUser
    const hash = isGuest ? createHash('sha256').update(reporterId).digest('hex') : undefined
    return { ...fields, reportingUser, reporterHashPrefix: hash?.slice(0, HASH_LETTERS) }
  }

  return [
    route('GET /api/content-reports', { access: 'admin' }, ({ query }) =>
      pageOf(contentReports.list(query.get('status'), query.get('targetType')), query, view),
    ),
    route('GET /api/content-reports/:reportId', { access: 'admin' }, ({ params }) => {
      const found = find(params.reportId)
      const content = reportedContent(service, found) ?? NO_CONTENT
      return { report: view(found), contentDeleted: isGone(found), ...content }
    }),
    route(
      'POST /api/content-reports',
      { access: 'author', body: report, perMinute: REPORTS_A_MINUTE, act: 'report' },
      ({ player, body }) => file(player, player.userId, body),
    ),
    route(
      'POST /api/guest/reports',
      { access: 'visitor', body: guestReport, perMinute: REPORTS_A_MINUTE, act: 'report' },
      ({ player, body, request }) => {
        // Visitors may be signed in. Then the silence check applies and the report counts under
        // their own id, not under their address.
        if (player) sanctions.refuseSilenced(player)
        return file(player, player?.userId ?? guestAt(request.socket.remoteAddress), body)
      },
    ),
    route('DELETE /api/content-reports/:reportId', { access: 'player' }, ({ player, params }) => {
      const found = findOwn(player, params.reportId)
      if (found.status !== 'OPEN') throw new Refusal(409, 'ACTED_ON', 'A moderator has already looked at this report')
      contentReports.withdraw(found)
    }),
    route(
      'PATCH /api/content-reports/:reportId',
      { access: 'admin', body: decision },
      ({ player, params, body: { status, removeContent, note, seen } }) => {
        const found = find(params.reportId)
        // If the moderator saw OPEN with the content up and a colleague has since removed it, both
        // values differ and the answer is 409. This has to come before decide, which changes what
        // is compared.
        if (seen && (seen.status !== found.status || seen.contentDeleted !== isGone(found))) {
          throw new Refusal(409, 'DECIDED', 'Somebody else has decided meanwhile')
        }
        const { targetType: contentType, targetId: contentId } = found
        if (removeContent && STAYING.has(contentType)) {
          throw new Refusal(400, 'NOT_REMOVABLE', 'This is dealt with through its player')
        }
        contentReports.decide(found, { status, removed: removeContent })
        // A removal decides the name, whatever the status: RESOLVED with removeContent on a
        // comment logs REMOVE_COMMENT, without it RESOLVE_REPORT.
        const action = removeContent ? `REMOVE_${contentType}` : DECISIONS[status]
        moderationLog.add(player, action, { userId: ownerOf(service, found), contentType, contentId, note })
        // Looked up again, so the answer doesn't depend on decide changing the object found
        // earlier.
        return view(find(params.reportId))
      },
    ),
  ]
}

/** Turns a code like "STYLE_PACK" into words. */
const nameOf = (code: string) => code.toLowerCase().replaceAll('_', ' ')

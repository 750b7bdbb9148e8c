/*
 * Lists the mail templates for admins and sends samples of the chosen ones to any address. The
 * samples go through the ordinary mailbox, so they appear on its page.
 */
import { z } from 'zod'
import { route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { emailAddress } from './routes.ts'
import { MAIL_LOCALES, mailTemplates, sendTestMail } from './test-mails.ts'

const MAX_TEMPLATES = 5

const test = z.object({
  recipientEmail: emailAddress,
  notificationTypes: z.array(z.string()).min(1).max(MAX_TEMPLATES),
  locale: z.enum(MAIL_LOCALES).nullish(),
})

/** Lets staff see what each kind of mail looks like. */
export const mailStaffRoutes = ({ mailbox }: Service): Route[] => [
  route('GET /api/management/email/templates', { access: 'admin' }, () => mailTemplates),
  route('POST /api/management/email/test', { access: 'admin', body: test }, async ({ player, body }) => {
    const { recipientEmail, notificationTypes, locale } = body
    // An unknown template gives a result with success false and doesn't stop the others. The
    // results keep the order of the request, and a missing or null locale means en-US.
    const mails = notificationTypes.map((templateId) =>
      sendTestMail(mailbox, player, { recipientEmail, templateId, locale: locale ?? 'en-US' }),
    )
    return { results: await Promise.all(mails) }
  }),
]

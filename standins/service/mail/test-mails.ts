/*
 * Makes the list of mail templates and sends samples of them. There are two sorts: letters with a
 * fixed English text, and kinds of notifications whose names come from the client's translations.
 * Both are found by the id in the list, and just the second sort depends on the locale.
 */
import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { channelsOfKinds } from '../../../shared/notification-channels.ts'
import { letters as creatorLetters } from '../creators/letters.ts'
import type { Player } from '../people/records.ts'
import { confirmAddress, desktopDownload } from './letters.ts'
import type { Mailbox } from './mailbox.ts'
import type { Letter } from './records.ts'

/**
 * Three folders up from this one is the root of the project, where the client's folder lies.
 */
const CATALOGUES = resolve(import.meta.dirname, '..', '..', '..', 'client', 'i18n')
/**
 * The locale is also the name of a folder in the catalogues, so a new entry needs a
 * notifications.json there.
 */
export const MAIL_LOCALES = ['en-US', 'de-DE', 'es-ES', 'fr-FR', 'ja-JP', 'pt-BR', 'zh-CN'] as const
type Locale = (typeof MAIL_LOCALES)[number]

/** Mails that aren't caused by a notification. */
const direct: Readonly<Record<string, Letter>> = {
  'confirm-email': confirmAddress('Sam Sample', 'sample'),
  'desktop-download': desktopDownload,
  'creator-application': creatorLetters.applied,
  'creator-invitation': creatorLetters.invited,
  'creator-welcome': creatorLetters.welcome,
  'creator-rejection': creatorLetters.rejected,
}

const kinds = Object.keys(channelsOfKinds).filter((kind) => channelsOfKinds[kind]?.includes('email'))

/**
 * The two sorts are named in opposite directions. A kind such as NEWS_DIGEST gets the key
 * "news-digest", while the key "confirm-email" gets the id CONFIRM_EMAIL.
 */
export const mailTemplates = [
  ...kinds.map((id) => ({ id, direct: false, templateKey: id.toLowerCase().replaceAll('_', '-'), localized: true })),
  ...Object.keys(direct).map((templateKey) => ({
    id: templateKey.toUpperCase().replaceAll('-', '_'),
    direct: true,
    templateKey,
    localized: false,
  })),
]

/** A sample of a notification's mail. The name of its kind replaces the news, because it exists in all languages. */
async function sampleOf(kind: string, locale: Locale): Promise<Letter> {
  // Read again for each sample, so a changed translation shows without a restart.
  const { types } = JSON.parse(await readFile(join(CATALOGUES, locale, 'notifications.json'), 'utf8')) as {
    types: Record<string, { label: string; description: string } | undefined>
  }
  // A kind without a translation is sent under its own id, with an empty text.
  const { label = kind, description = '' } = types[kind] ?? {}
  return { subject: label, text: description, link: { label: 'Open Kestova', path: '/notifications' } }
}

interface TestMail {
  recipientEmail: string
  templateId: string
  locale: Locale
}

/** Sends a template with made-up content, and returns the result. */
export async function sendTestMail(
  mailbox: Mailbox,
  { userId }: Player,
  { recipientEmail, templateId, locale }: TestMail,
) {
  const template = mailTemplates.find(({ id }) => id === templateId)
  if (!template) {
    const errorMessage = 'There is no such template'
    return { notificationType: templateId, success: false, providerMessageId: null, subject: null, errorMessage }
  }
  // Keys that aren't among the direct letters belong to notifications, whose id is the kind that
  // the catalogue uses.
  const letter = direct[template.templateKey] ?? (await sampleOf(templateId, locale))
  // The mail belongs to the staff member who sends it, whoever the recipient is, so it is deleted
  // with that player.
  const { mailId, subject } = mailbox.send(userId, recipientEmail, letter)
  return { notificationType: templateId, success: true, providerMessageId: mailId, subject, errorMessage: null }
}

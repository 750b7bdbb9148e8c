import type { AppConfigEntry, AppConfigKey, UpdateNote } from '../config.ts'

export interface EmailTemplate {
  readonly id: string
  /** Not sent on account of a notification. */
  readonly direct: boolean
  readonly templateKey: string
  /** Exists in other languages than English, too. */
  readonly localized: boolean
}

export type MailLocale = 'en-US' | 'de-DE' | 'es-ES' | 'fr-FR' | 'ja-JP' | 'pt-BR' | 'zh-CN'

export interface EmailTest {
  readonly recipientEmail: string
  /** The ids of templates. */
  readonly notificationTypes: readonly string[]
  readonly locale: MailLocale
}

export interface EmailTestResult {
  readonly notificationType: string
  readonly success: boolean
  readonly providerMessageId?: string | null
  readonly subject?: string | null
  readonly errorMessage?: string | null
}

export interface UpdateLog extends UpdateNote {
  /** Players get to see it. */
  readonly active: boolean
}

export interface DiscordWelcomeSettings {
  readonly enabled: boolean
  readonly channelId: string | null
  readonly message: string
}
export interface DiscordWelcome extends DiscordWelcomeSettings {
  readonly defaultMessage: string
}

export interface DiscordChannel {
  readonly id: string
  readonly name: string
  readonly category: string | null
  /** The bot may write there. */
  readonly postable: boolean
}

export interface DiscordGuild {
  /** The bot is connected to it. */
  readonly available: boolean
  readonly name: string | null
  readonly memberCount: number
  readonly channels: readonly DiscordChannel[]
}

export interface PublishingCalls {
  'GET /api/management/email/templates': { answer: readonly EmailTemplate[] }
  'POST /api/management/email/test': { body: EmailTest; answer: { readonly results: readonly EmailTestResult[] } }

  /** Answers the setting as it is stored now. */
  'PATCH /api/management/config': { body: { key: AppConfigKey; value: string }; answer: AppConfigEntry }

  /** Nothing before the first one was written. */
  'GET /api/update-log/manage': { answer: UpdateLog | undefined }
  'PATCH /api/update-log/manage': { body: UpdateLog; answer: UpdateLog }

  'GET /api/management/discord-bot/welcome': { answer: DiscordWelcome }
  'PATCH /api/management/discord-bot/welcome': { body: DiscordWelcomeSettings; answer: DiscordWelcome }
  'GET /api/management/discord-bot/guild': { answer: DiscordGuild }
}

import type { AppConfigKey } from '../../../core/service/config-api.ts'
import { api, authJsonConfig } from '../../../core/service/http.ts'
import { logged } from '../../../core/service/quiet.ts'

export interface EmailTemplate {
  readonly id: string
  /** Not sent on account of a notification. */
  readonly direct: boolean
  readonly templateKey: string
  /** Exists in other languages than English, too. */
  readonly localized: boolean
}

export interface EmailTest {
  readonly recipientEmail: string
  /** The ids of templates. */
  readonly notificationTypes: readonly string[]
  readonly locale: string | null
}

export interface EmailTestResult {
  readonly notificationType: string
  readonly success: boolean
  readonly providerMessageId?: string | null
  readonly subject?: string | null
  readonly errorMessage?: string | null
}

/** What players read after an update. */
export interface UpdateLog {
  readonly version: string
  readonly title: string
  /** Markdown. */
  readonly body: string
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
  readonly available: boolean
  readonly name: string | null
  readonly memberCount: number
  readonly channels: readonly DiscordChannel[]
}

const BOT = '/api/management/discord-bot'

export const publishingApi = {
  getTestEmailTemplates: () =>
    logged(
      api.get<readonly EmailTemplate[]>('/api/management/email/templates', authJsonConfig()),
      'Failed to load test email templates:',
    ),
  sendTestEmails: (test: EmailTest) =>
    logged(
      api.post<{ results: readonly EmailTestResult[] }>('/api/management/email/test', test, authJsonConfig()),
      'Failed to send test emails:',
    ),
  /** Answers the setting as it is stored now. */
  updateAppConfigData: (setting: { key: AppConfigKey; value: string }) =>
    logged(
      api.patch<{ key?: string; value?: string | null } | undefined>(
        '/api/management/config',
        setting,
        authJsonConfig(),
      ),
      'Failed to update app config data:',
    ),
  /** Nothing before the first one was written. */
  getUpdateLogDraft: async () =>
    (await api.get<UpdateLog | ''>('/api/update-log/manage', authJsonConfig())) || undefined,
  saveUpdateLog: (log: UpdateLog) => api.patch<UpdateLog>('/api/update-log/manage', log, authJsonConfig()),
  getDiscordWelcome: () => api.get<DiscordWelcome>(`${BOT}/welcome`, authJsonConfig()),
  updateDiscordWelcome: (settings: DiscordWelcomeSettings) =>
    api.patch<DiscordWelcome>(`${BOT}/welcome`, settings, authJsonConfig()),
  getDiscordGuild: () => api.get<DiscordGuild>(`${BOT}/guild`, authJsonConfig()),
}

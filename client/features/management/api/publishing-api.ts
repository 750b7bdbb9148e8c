/*
 * Wraps the staff routes for test emails, app settings, the update log and the Discord bot. Every
 * function passes a route and its `needs` to `ask`, and names the failure in the text given to
 * `readResult` or `logged`. The email templates and the Discord server come back as results with a
 * status. The update log and the welcome message reject on failure even when they are only read,
 * so whoever loads them has to catch that.
 */
import type { AppConfigKey } from '../../../../shared/service/config.ts'
import type { DiscordWelcomeSettings, EmailTest, UpdateLog } from '../../../../shared/service/management/publishing.ts'
import { ask } from '../../../core/service/ask.ts'
import { logged, readResult } from '../../../core/service/quiet.ts'

export type {
  DiscordChannel,
  DiscordGuild,
  DiscordWelcome,
  DiscordWelcomeSettings,
  EmailTemplate,
  EmailTestResult,
  MailLocale,
  UpdateLog,
} from '../../../../shared/service/management/publishing.ts'

/**
 * Samples of the shapes for `needs`. `UPDATE_LOG` and `WELCOME` each serve both loading and
 * saving, so a change affects both directions.
 */
const TEMPLATE = { id: '', templateKey: '' } as const
const UPDATE_LOG = { version: '', title: '', body: '' } as const
const WELCOME = { message: '' } as const

export const publishingApi = {
  getTestEmailTemplates: () =>
    readResult(
      ask('GET /api/management/email/templates', {}, { needs: [TEMPLATE] }),
      'Failed to load test email templates:',
    ),
  // The empty object in `results` names no fields, so code that reads the single results can't
  // count on any of them because of this call.
  sendTestEmails: (test: EmailTest) =>
    logged(
      ask('POST /api/management/email/test', { body: test }, { needs: { results: [{}] } }),
      'Failed to send test emails:',
    ),
  /** Returns the setting as it is stored now. */
  updateAppConfigData: (setting: { key: AppConfigKey; value: string }) =>
    logged(ask('PATCH /api/management/config', { body: setting }, { needs: {} }), 'Failed to update app config data:'),
  /** Undefined if there has never been one. */
  getUpdateLogDraft: () =>
    logged(
      ask('GET /api/update-log/manage', {}, { needs: { nothingOr: UPDATE_LOG } }),
      'Failed to load the update log:',
    ),
  // Needs a complete log in the answer, whereas `getUpdateLogDraft` also accepts that there is
  // nothing.
  saveUpdateLog: (log: UpdateLog) =>
    logged(ask('PATCH /api/update-log/manage', { body: log }, { needs: UPDATE_LOG }), 'Failed to save the update log:'),
  // Rejects on failure instead of returning a status, unlike `getDiscordGuild`.
  getDiscordWelcome: () =>
    logged(
      ask('GET /api/management/discord-bot/welcome', {}, { needs: WELCOME }),
      'Failed to load the Discord welcome message:',
    ),
  // The answer has the same shape as that of `getDiscordWelcome`, so a form can take it over in
  // place of what it loaded.
  updateDiscordWelcome: (settings: DiscordWelcomeSettings) =>
    logged(
      ask('PATCH /api/management/discord-bot/welcome', { body: settings }, { needs: WELCOME }),
      'Failed to save the Discord welcome message:',
    ),
  getDiscordGuild: () =>
    readResult(
      ask('GET /api/management/discord-bot/guild', {}, { needs: { channels: [{ id: '' }] } }),
      'Failed to load the Discord server:',
    ),
}

import type {
  NotificationPreferenceRow,
  NotificationPreferenceUpdate,
} from '../../domain/notifications/notification-api.ts'

/** The groups of mails that players can agree to. */
export const CONSENTS = {
  followRequests: { icon: 'tabler-user-plus', types: ['CONNECTION_REQUEST', 'CONNECTION_ACCEPTED'] },
  milestones: { icon: 'tabler-trophy', types: ['PLAYLIST_LIKE_MILESTONE'] },
  news: { icon: 'tabler-news', types: ['UPDATE_LOG', 'NEWS_ARTICLE', 'NEWS_DIGEST'] },
  recommendations: { icon: 'tabler-sparkles', types: ['MARKETING_PATHLUME'] },
} as const
export type Consent = keyof typeof CONSENTS
export type Consents = Record<Consent, boolean>

const all = Object.keys(CONSENTS) as Consent[]

/** Recommendations depend on Pathlume, which not everybody has. */
export const shownConsents = (hasPathlume: boolean) => all.filter((each) => hasPathlume || each !== 'recommendations')

const recordOf = (valueOf: (consent: Consent) => boolean) =>
  Object.fromEntries(all.map((each) => [each, valueOf(each)])) as Consents
export const allConsents = (on: boolean) => recordOf(() => on)

type Rows = readonly NotificationPreferenceRow[]

/** A group only counts as agreed to if all of its kinds are. */
export const storedConsents = (rows: Rows) =>
  recordOf((consent) =>
    CONSENTS[consent].types.every((type) => rows.some((row) => row.type === type && row.emailEnabled)),
  )

/**
 * The changes to the notification settings. Whatever the player wasn't asked about stays as it is, or is off for a new
 * player.
 */
export function consentUpdates(
  consents: Consents,
  hasPathlume: boolean,
  stored?: Rows,
): NotificationPreferenceUpdate[] {
  const shown = shownConsents(hasPathlume)
  return all
    .filter((each) => shown.includes(each) || !stored)
    .flatMap((each) =>
      CONSENTS[each].types.map((type) => {
        const row = stored?.find((known) => known.type === type)
        return {
          type,
          inAppEnabled: row?.inAppEnabled ?? true,
          pushEnabled: row?.pushEnabled ?? true,
          emailEnabled: shown.includes(each) && consents[each],
        }
      }),
    )
}

/*
 * The wording of the service's own letters, as plain data that the mailbox stores and the page
 * escapes. Links are paths without a host.
 */
import type { Letter } from './records.ts'

/**
 * "Until this time tomorrow" has to agree with LINK_MS in account-email.ts, which is 24 hours. The
 * token is base64url, so it fits into the query without encoding.
 */
export const confirmAddress = (displayName: string, token: string): Letter => ({
  subject: 'Confirm your email for Kestova',
  text: `${displayName} wants Kestova’s mail to come here. The link works until this time tomorrow. If that isn’t you, leave it alone and nothing changes.`,
  link: { label: 'Confirm this address', path: `/confirm-email?token=${token}` },
})

export const addressChanged = (displayName: string): Letter => ({
  subject: 'Your email for Kestova has changed',
  text: `Kestova’s mail to ${displayName} goes to another address from now on. If that wasn’t you, sign in and change it back.`,
  link: { label: 'Look at the account', path: '/dashboard/account#email' },
})

export const desktopDownload: Letter = {
  subject: 'Kestova for your PC',
  text: 'Open this on the computer that you play on. Kestova keeps the last half minute of every game there.',
  link: { label: 'Download for Windows', path: '/download' },
}

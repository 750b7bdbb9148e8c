/*
 * Holds the wording of four mails about the creator program, keyed by the event that each one
 * answers. `as const satisfies` checks every entry against Letter, yet keeps the exact keys and
 * texts in the type, so a misspelt key fails to compile where it is used.
 */
import type { Letter } from '../mail/records.ts'

/**
 * Shared by three of the mails, so a change here alters them together. The welcome mail has its
 * own link.
 */
const page = { label: 'Open the creator program', path: '/creators' }

/** The program's mails to single players. */
export const letters = {
  applied: {
    subject: 'We have your application',
    text: 'Thanks for applying to the Kestova creator program. We’ll get back to you within 7 business days.',
    link: page,
  },
  invited: {
    subject: 'You’re invited to the Kestova creator program',
    text: 'We like what you make. There is nothing to fill in: one click, and you’re in.',
    link: page,
  },
  welcome: {
    subject: 'Welcome to the Kestova creator program',
    text: 'You’re in. Your dashboard has your signup code, your numbers and our branding kit.',
    link: { label: 'Open your creator dashboard', path: '/dashboard' },
  },
  rejected: {
    subject: 'About your application',
    text: 'We read your application to the creator program, and it isn’t a fit for this term. You can apply again in 30 days. Keep posting: your profile is what we look at.',
    link: page,
  },
} as const satisfies Record<string, Letter>

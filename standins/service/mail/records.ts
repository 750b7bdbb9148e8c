export interface Letter {
  subject: string
  text: string
  isMarkdown?: boolean
  /** The one thing to do about it. */
  link: { label: string; path: string }
  /** Where its reader ends mail of this kind. */
  unsubscribePath?: string | undefined
}

export interface Mail extends Letter {
  mailId: string
  /** Whose it is; it goes with them. */
  userId: string
  to: string
  sentAt: string
}

/** Makes the address the player's own, for whoever opens it in time. */
export interface EmailLink {
  token: string
  userId: string
  email: string
  expiresAt: string
}

/** Ends one kind of mail for one player, without signing in. */
export interface UnsubscribeLink {
  token: string
  userId: string
  /** As notifications name it. */
  kind: string
}

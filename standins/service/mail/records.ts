export interface Letter {
  subject: string
  text: string
  isMarkdown?: boolean
  /** The button in the mail. */
  link: { label: string; path: string }
  /** The path of the link that ends this kind of mail. */
  unsubscribePath?: string | undefined
}

export interface Mail extends Letter {
  mailId: string
  /** The player who got the mail. It is deleted with them. */
  userId: string
  to: string
  sentAt: string
}

/** A link that confirms an address if it is opened in time. */
export interface EmailLink {
  token: string
  userId: string
  email: string
  expiresAt: string
}

/** A link that ends one kind of mail for a player, without signing in. */
export interface UnsubscribeLink {
  token: string
  userId: string
  /** The kind of mail, named as in the notification settings. */
  kind: string
}

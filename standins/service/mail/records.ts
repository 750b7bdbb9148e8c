export interface Letter {
  subject: string
  text: string
  /** The one thing to do about it. */
  link: { label: string; path: string }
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

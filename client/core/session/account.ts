/** Who signed in, as the identity provider tells it. */
export interface AuthenticatedAccount {
  accountId: string
  pictureLink: string
  authBio: string
  email: string
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')

export const accountFromClaims = (claims: Readonly<Record<string, unknown>>): AuthenticatedAccount => ({
  accountId: text(claims['sub']),
  pictureLink: text(claims['picture']),
  authBio: text(claims['bio']),
  email: text(claims['email']),
})

/** The signed-in player's own record; screens name the further fields that they read. */
export interface CurrentUser {
  userId: string
  displayName: string
  /** Year, month and day; missing until the player has finished signing up. */
  birthDate?: string | null
  profilePictureLink?: string | null
  bio?: string | null
  pronouns?: string | null
  locale?: string | null
  staff?: boolean
  verified?: boolean
  createdAt?: string
  privateAccount?: boolean
  followerCount?: number
  followingCount?: number
  /** With a private account, others still see the shared profile. */
  sharedProfilePublic?: boolean
  hideFollowerCount?: boolean
  connectionPrivacy?: 'VISIBLE_TO_ALL' | 'CONNECTIONS_ONLY' | 'HIDDEN'
  /** Who may send clips. */
  shareConnectPrivacy?: 'CONNECTIONS_ONLY' | 'NO_ONE'
  autoDownloadSharedDesktop?: boolean
  autoDownloadSharedMobile?: boolean
  showCreatorPosts?: boolean
  /** The linked accounts. */
  discordProfile?: object | null
  twitchProfile?: object | null
  steamProfile?: object | null
}

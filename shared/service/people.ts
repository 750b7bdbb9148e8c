/** A player as posts, comments and lists name one. */
export interface Person {
  readonly userId: string
  readonly displayName: string
  readonly profilePictureLink?: string | null
  readonly staff?: boolean
  readonly verified?: boolean
}

export interface PeopleCalls {}

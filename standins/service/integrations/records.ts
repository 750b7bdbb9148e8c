/** A player's account on another platform. */
export interface LinkedAccount {
  username: string
  /** The name that the platform shows, if it is different. */
  displayName?: string | undefined
  linkedAt: string
  /** What the player shows of the account. For the default values, see platforms.ts. */
  settings?: Readonly<Record<string, unknown>> | undefined
}

/** What is known about an account. The sample content of all platforms is made from this. */
export interface KnownAccount {
  username: string
  displayName: string
  linkedAt: string
  face: string | null
  /** The address of a sample picture. */
  picture(name: string): string
  onAir: { title: string; gameName: string; viewerCount: number } | undefined
  now: number
}

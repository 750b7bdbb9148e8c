/** A player's account on another platform. */
export interface LinkedAccount {
  username: string
  /** What the platform shows, where that differs. */
  displayName?: string | undefined
  linkedAt: string
  /** What the player shows of it; platforms.ts has the usual values. */
  settings?: Readonly<Record<string, unknown>> | undefined
}

/** Everything by which the platforms' own content is made up. */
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

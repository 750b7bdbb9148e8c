import { api, optionalAuthJsonConfig, path } from '../../../../../core/service/http.ts'

/** A run of a server's greeting. The service has resolved the game's own codes. */
export interface GreetingRun {
  readonly text: string
  readonly color?: string | null
  readonly bold?: boolean
  readonly italic?: boolean
  readonly underlined?: boolean
  readonly strikethrough?: boolean
  /** Flickers through random letters. */
  readonly obfuscated?: boolean
}

export interface ServerStatus {
  readonly online: boolean
  readonly playersOnline?: number | null
  readonly playersMax?: number | null
  readonly version?: string | null
  readonly icon?: string | null
  readonly motd?: readonly GreetingRun[]
}

/** Of the player's favourite server. Nobody can tell one that can't be asked from one that is off. */
export const getServerStatus = (userId: string): Promise<ServerStatus | null> =>
  api
    .get<ServerStatus>(path`/api/users/${userId}/integrations/minecraft/server-status`, optionalAuthJsonConfig())
    .catch(() => null)

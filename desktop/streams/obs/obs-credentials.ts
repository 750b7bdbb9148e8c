import { join } from 'node:path'
import { z } from 'zod'
import type { ObsConnectRequest, ObsProblem } from '../../../shared/bridge/obs.ts'
import type { Secrets } from '../../runtime/runtime.ts'
import { createEncryptedRecord, type EncryptedRecord } from '../../runtime/system/encrypted-record.ts'
import { obsPort, type ObsWebSocketConfig } from './obs-settings.ts'

const credentials = z.object({ port: obsPort, password: z.string() })
export type ObsCredentials = z.output<typeof credentials>

/** The port and password that OBS accepted last. */
export interface ObsCredentialStore extends EncryptedRecord<ObsCredentials> {
  /** Has a key made for what is about to be stored. */
  prepare(): Promise<void>
}

export const createObsCredentialStore = (options: { folder: string; secrets: Secrets }): ObsCredentialStore => ({
  prepare: () => options.secrets.prepare(),
  ...createEncryptedRecord({
    path: join(options.folder, 'kestova-obs.bin'),
    label: 'obs',
    what: 'port and password',
    validate: (value) => credentials.safeParse(value).data,
    secrets: options.secrets,
  }),
})

export interface ObsConnection {
  port: number
  password: string | null
  /** These are worth storing once OBS has accepted them. */
  remember: boolean
}

/** Takes what the player has entered, else what worked last, else OBS's own settings. */
export function resolveObsConnection(
  explicit: ObsConnectRequest,
  stored: ObsCredentials | undefined,
  config: ObsWebSocketConfig,
): ObsConnection | { problem: ObsProblem } {
  if (explicit.port !== undefined || explicit.password !== undefined)
    return {
      port: explicit.port ?? stored?.port ?? config.port,
      password: explicit.password ?? stored?.password ?? config.password,
      remember: true,
    }
  if (stored) return { ...stored, remember: false }
  if (!config.found) return { problem: 'obs-not-found' }
  if (!config.enabled) return { problem: 'websocket-disabled' }
  if (!config.authRequired) return { port: config.port, password: null, remember: false }
  if (config.password === null) return { problem: 'password-required' }
  return { port: config.port, password: config.password, remember: true }
}

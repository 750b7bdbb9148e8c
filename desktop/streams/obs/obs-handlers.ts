/*
 * Connects the bridge calls about OBS to the link, the stored credentials and the capture
 * settings. Arguments for connecting and disconnecting arrive unchecked and are narrowed here
 * first.
 */
import { z } from 'zod'
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { obs, StreamCaptureSettings } from '../../../shared/bridge/obs.ts'
import { defined } from '../../../shared/defined.ts'
import type { ObsBridge } from './obs-bridge.ts'
import type { ObsCredentialStore } from './obs-credentials.ts'
import { detectObs, obsPort } from './obs-settings.ts'

/**
 * Each field falls back on its own: a password of 300 characters is dropped while a valid port
 * beside it stays. Something that is no object at all counts as an empty request.
 */
const connectRequest = z
  .object({
    port: obsPort.optional().catch(undefined),
    password: z.string().max(256).optional().catch(undefined),
  })
  .catch({})
const forgetting = z.object({ forget: z.literal(true) })

interface ObsHandlersOptions {
  bridge: ObsBridge
  credentials: ObsCredentialStore
  settings: {
    streamCapture(): StreamCaptureSettings
    setStreamCapture(patch: unknown): Promise<StreamCaptureSettings>
  }
}

export const createObsHandlers = ({ bridge, credentials, settings }: ObsHandlersOptions): Handlers<typeof obs> => ({
  status: bridge.status,
  detect: () => ({ ...detectObs(), credentialsStored: credentials.exists() }),
  connect: (explicit) => bridge.connect(defined(connectRequest.parse(explicit))),
  disconnect: (how) => bridge.disconnect({ forget: forgetting.safeParse(how).success }),
  getSettings: settings.streamCapture,
  async setSettings(patch) {
    // Written first, because `settingsChanged` takes no values and reads the settings itself.
    const written = await settings.setStreamCapture(patch)
    bridge.settingsChanged()
    return written
  },
  useStreamEncoder: bridge.useStreamEncoder,
})

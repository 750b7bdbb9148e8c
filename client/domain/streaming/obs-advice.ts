/** What the desktop finds of streaming programs on this machine. */
export interface ObsDetection {
  obsInstalled: boolean
  streamlabsInstalled: boolean
  websocket: { found: boolean; enabled: boolean; authRequired: boolean; passwordKnown: boolean }
  credentialsStored: boolean
}

export interface ObsStatus {
  state: string
  recordEncoder?: string | null
  streaming?: boolean
  recording?: boolean
}

export type ObsSetupPath = 'connected' | 'guide' | 'unsupported' | 'not-installed' | 'one-click'

/** How OBS can be connected: by itself, with a guide, or not at all. */
export function obsSetupPath(detection: ObsDetection | null | undefined, state: string | undefined): ObsSetupPath {
  if (state === 'connected') return 'connected'
  if (!detection) return 'guide'
  if (!detection.obsInstalled) return detection.streamlabsInstalled ? 'unsupported' : 'not-installed'
  const { found, enabled, authRequired, passwordKnown } = detection.websocket
  return found && enabled && (!authRequired || passwordKnown || detection.credentialsStored) ? 'one-click' : 'guide'
}

/** Texts on how OBS encodes its recording, and whether it could be cheaper. */
export const encoderHintKeys = {
  shared: 'desktop.settings.streaming.encoder.shared',
  separate: 'desktop.settings.streaming.encoder.separate',
  'separate-live': 'desktop.settings.streaming.encoder.separateLive',
  custom: 'desktop.settings.streaming.encoder.custom',
  'restart-pending': 'desktop.settings.streaming.encoder.restartPending',
} as const
export type ObsEncoderMode = keyof typeof encoderHintKeys

const isMode = (text: string): text is ObsEncoderMode => Object.hasOwn(encoderHintKeys, text)

export function obsEncoderMode(status: ObsStatus | null | undefined): ObsEncoderMode | undefined {
  if (status?.state !== 'connected' || !status.recordEncoder) return undefined
  // OBS locks the setting while it is live.
  if (status.recordEncoder === 'separate' && (status.streaming || status.recording)) return 'separate-live'
  return isMode(status.recordEncoder) ? status.recordEncoder : undefined
}

const USUAL_KBPS = 6000
const GIGABYTE = 1e9

/** Disk space that an hour of recording takes, in gigabytes. */
export const recordingGbPerHour = (kbps = USUAL_KBPS) => Math.round(((kbps * 3600) / 8 / 1e6) * 10) / 10

export function formatGigabytes(bytes: number, locale: string): string {
  const digits = bytes >= 10 * GIGABYTE ? 0 : 1
  const options = { minimumFractionDigits: digits, maximumFractionDigits: digits }
  return new Intl.NumberFormat(locale, { style: 'unit', unit: 'gigabyte', ...options }).format(bytes / GIGABYTE)
}

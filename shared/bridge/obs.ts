import { event, request } from './define.ts'

export interface ObsStatus {
  state: 'disabled' | 'disconnected' | 'connecting' | 'connected' | 'auth-failed'
  host: '127.0.0.1'
  /** Of the current or last attempt. */
  port: number | null
  streaming: boolean
  recording: boolean
  recordingStartedByKestova: boolean
  /** Names the stream that is live, or whose recording still runs. */
  sessionClientId: string | null
  credentialsStored: boolean
  lastError?: ObsProblem
  obsVersion?: string
  websocketVersion?: string
  recordDirectory?: string
  recordEncoder?: ObsRecordEncoder
  recordDiskFreeMb?: number
}

export type ObsProblem =
  | 'obs-not-found'
  | 'websocket-disabled'
  | 'password-required'
  | 'auth-failed'
  | 'unreachable'
  | 'protocol'
  | 'request-failed'

/** How OBS encodes its recording beside the stream. */
export type ObsRecordEncoder = 'shared' | 'separate' | 'custom' | 'restart-pending'

/** What is found of streaming programs on this machine. */
export interface ObsDetection {
  obsInstalled: boolean
  streamlabsInstalled: boolean
  websocket: { found: boolean; enabled: boolean; port: number; authRequired: boolean; passwordKnown: boolean }
  /** OBS records by itself whenever it streams; null when its settings do not say. */
  recordWhenStreaming: boolean | null
  credentialsStored: boolean
}

export interface ObsHealthWarning {
  kind: 'low-disk' | 'plain-mp4' | 'separate-encoder'
  /** For the player. */
  message: string
  freeMb?: number
  format?: string
}

export interface StreamCaptureSettings {
  captureEnabled: boolean
  startRecordOnLive: boolean
  stopRecordOnStreamEnd: boolean
}

export interface ObsConnectRequest {
  port?: number
  password?: string
}

export interface ObsEncoderSwitch {
  ok: boolean
  reason?: 'not-connected' | 'live' | 'custom' | 'failed'
  status: ObsStatus
}

/** The streaming program on this machine. */
export const obs = {
  status: request<() => ObsStatus>('obs:status'),
  detect: request<() => ObsDetection>('obs:detect'),
  connect: request<(explicit?: ObsConnectRequest) => ObsStatus>('obs:connect'),
  disconnect: request<(how?: { forget?: boolean }) => ObsStatus>('obs:disconnect'),
  getSettings: request<() => StreamCaptureSettings>('obs:get-settings'),
  setSettings: request<(patch: Partial<StreamCaptureSettings>) => StreamCaptureSettings>('obs:set-settings'),
  useStreamEncoder: request<() => ObsEncoderSwitch>('obs:use-stream-encoder'),
  onStatusChanged: event<ObsStatus>('obs:status-changed'),
  onHealthWarning: event<ObsHealthWarning>('obs:health-warning'),
  /** The player clicked the notice of a warning. */
  onHealthWarningClicked: event<ObsHealthWarning['kind']>('obs:health-warning-clicked'),
}

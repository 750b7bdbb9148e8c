import { event, request } from './define.ts'

export type ElevationState = 'elevated' | 'standard' | 'unknown'
export type RelaunchResult = 'unavailable' | 'relaunching' | 'declined' | 'failed'

/** A game that runs with more rights than Kestova, so that nothing of it can be captured. */
export interface ElevationBlock {
  blocked: boolean
  game: string | null
}

export const capture = {
  getElevationBlocked: request<() => ElevationBlock>('capture:get-elevation-blocked'),
  getElevation: request<() => { state: ElevationState; canRelaunch: boolean }>('capture:get-elevation'),
  relaunchElevated: request<() => RelaunchResult>('capture:relaunch-elevated'),
  onElevationBlocked: event<ElevationBlock>('capture:elevation-blocked'),
}

export const diagnostics = {
  getClipFailures: request<() => { count: number }>('diagnostics:get-clip-failures'),
  sendClipFailures: request<(note?: string) => { ok: boolean; message?: string }>('diagnostics:send-clip-failures'),
  dismissClipFailures: request<() => void>('diagnostics:dismiss-clip-failures'),
  checkPrompt: request<() => void>('diagnostics:check-clip-failure-prompt'),
  onPrompt: event<{ count: number }>('diagnostics:clip-failure-prompt'),
}

/** One thing worth counting: a capture, a play session, the first launch. */
export type CaptureAction = Readonly<{ action: string } & Record<string, unknown>>

export const telemetry = {
  drainCaptureActions: request<() => CaptureAction[]>('telemetry:drain-capture-actions'),
  onCaptureAction: event<CaptureAction>('telemetry:capture-action'),
}

export const appStatus = {
  /** "update" and "offline" lock capture for that reason, anything else clears the lock. */
  setCaptureLock: request<(reason: 'update' | 'offline' | null) => void>('app-status:set-capture-lock'),
}

export const ads = {
  setUserEmail: request<(email: string) => void>('ads:set-user-email'),
  clearUserEmail: request<() => void>('ads:clear-user-email'),
}

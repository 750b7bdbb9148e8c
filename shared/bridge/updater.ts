import { event, request } from './define.ts'

/** Where an update stands. */
export interface UpdaterState {
  readonly status: 'idle' | 'checking' | 'available' | 'downloading' | 'downloaded' | 'installing' | 'error'
  /** The version that runs now. */
  readonly current: string
  /** The version that is offered, on its way or ready. */
  readonly version?: string
  /** 0 to 100, while it downloads. */
  readonly percent?: number
  /** The last failure; one after the download leaves the update ready. */
  readonly message?: string
  /** Seconds until a required update installs by itself. */
  readonly countdown?: number
  /** What a required update waits for. */
  readonly waitingFor?: 'game' | 'busy' | 'terms'
}

export interface UpdateCheck {
  readonly status: 'unsupported' | 'available' | 'up-to-date' | 'error'
  readonly current: string
  readonly version?: string
  readonly message?: string
}

export const updater = {
  check: request<() => UpdateCheck>('updater:check'),
  getState: request<() => UpdaterState>('updater:get-state'),
  /** True when an installation began. */
  install: request<() => boolean>('updater:install'),
  setForced: request<(forced: boolean) => void>('updater:set-forced'),
  setLegalOpen: request<(open: boolean) => void>('updater:set-legal-open'),
  onState: event<UpdaterState>('updater:state'),
}

import { event, request } from './define.ts'

/** Where an update stands; the updater gives it its fields. */
export type UpdaterState = Readonly<{ status: string } & Record<string, unknown>>

export const updater = {
  check: request<() => UpdaterState>('updater:check'),
  getState: request<() => UpdaterState>('updater:get-state'),
  install: request<() => void>('updater:install'),
  setForced: request<(forced: boolean) => void>('updater:set-forced'),
  setLegalOpen: request<(open: boolean) => void>('updater:set-legal-open'),
  onState: event<UpdaterState>('updater:state'),
}

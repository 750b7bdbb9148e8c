import type {
  CutPlan,
  FoundRecording,
  MarkerSyncStatus,
  RegionSpan,
  TwitchMarker,
  VodPin,
  VodRecord,
} from '../records/vod.ts'
import { event, request } from './define.ts'

export interface VodSettings {
  /** Days; older recordings are deleted. */
  keepLocalVods: 'forever' | 30 | 90
  convertMkvOnImport: boolean
  importFromTwitch: boolean
  socialMoments: boolean
  /** Missing until the player has chosen. */
  socialScanMode?: SocialScanMode
}

export type SocialScanMode = 'local' | 'cloud'

export interface VodStorage {
  vodCount: number
  bytes: number
  folders: string[]
}

type Edited = VodRecord | undefined

/** The recordings of the player's streams. Edits answer the record as it is stored, or nothing when they are refused. */
export const vod = {
  list: request<() => readonly VodRecord[]>('vod:list'),
  foundRecordings: request<() => readonly FoundRecording[]>('vod:found-recordings'),
  importFound: request<(path: string) => Edited>('vod:import-found'),
  dismissFound: request<(path: string) => readonly FoundRecording[]>('vod:dismiss-found'),
  scanFolder: request<() => readonly FoundRecording[]>('vod:scan-folder'),
  storageUsage: request<() => VodStorage>('vod:storage-usage'),
  /** Of the recordings that would be deleted if they were kept for so long. */
  expiredUsage: request<(keep: VodSettings['keepLocalVods']) => VodStorage>('vod:expired-usage'),
  getSettings: request<() => VodSettings>('vod:get-settings'),
  setSettings: request<(patch: Partial<VodSettings>) => VodSettings>('vod:set-settings'),
  deleteVod: request<(id: string) => readonly VodRecord[]>('vod:delete'),
  retry: request<(id: string) => void>('vod:retry'),
  dismissTwitchImport: request<(id: string) => readonly VodRecord[]>('vod:dismiss-twitch-import'),
  findSocialMoments: request<(id: string) => void>('vod:find-social-moments'),
  /** Nothing until the player has chosen, or when the choice is no longer offered. */
  socialScanMode: request<() => SocialScanMode | null>('vod:social-scan-mode'),
  /**
   * How many bytes this machine must download once to search for sounds by itself. Null where the build can't do that.
   */
  localScanBytes: request<() => number | null>('vod:local-scan-bytes'),
  setCuts: request<(id: string, cuts: CutPlan | null) => Edited>('vod:set-cuts', 2),
  noteMarkers: request<(id: string, markers: readonly TwitchMarker[], status?: MarkerSyncStatus) => void>(
    'vod:note-markers',
    3,
  ),
  setFacecam: request<(id: string, track: readonly RegionSpan[] | null) => Edited>('vod:set-facecam', 2),
  setPins: request<(id: string, pins: readonly VodPin[] | null) => Edited>('vod:set-pins', 2),
  setMomentLabel: request<(id: string, itemId: string, label: string | null) => Edited>('vod:set-moment-label', 3),
  onSessionUpdated: event<VodRecord>('vod:session-updated'),
  onFoundRecordings: event<readonly FoundRecording[]>('vod:found-recordings'),
}

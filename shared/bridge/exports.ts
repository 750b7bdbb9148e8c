import type { TrimSection } from '../records/library.ts'
import type { Refused } from '../refused.ts'
import { event, request } from './define.ts'

/** The video editors that a timeline can be written for. */
export const CLIP_EXPORT_TARGETS = ['premiere', 'resolve', 'aftereffects', 'capcut'] as const
export type ClipExportTarget = (typeof CLIP_EXPORT_TARGETS)[number]
export const HANDOFF_TARGETS = [...CLIP_EXPORT_TARGETS, 'markers'] as const
export type HandoffTarget = (typeof HANDOFF_TARGETS)[number]

export const EXPORT_MOMENT_SOURCES = ['gep', 'twitch-marker', 'hotkey', 'social', 'manifest', 'pin'] as const

/** A moment on an export's timeline, which counts from the start of the first file. */
export interface ExportSourceMoment {
  id: string
  offsetSec: number
  category: string
  source: (typeof EXPORT_MOMENT_SOURCES)[number]
  label?: string
}

/** Which moments an export marks: all, those of game events, those of Twitch, or these. */
export type MomentChoice = 'all' | 'gep' | 'twitch' | { ids: readonly string[] }

export interface ClipsExportRequest {
  clipId: string
  target: ClipExportTarget
  moments: MomentChoice
  /** Moments that the page knows and the recording's own record does not. */
  extraMoments?: readonly ExportSourceMoment[]
  /** Stretches that are exported from start to end, instead of only some seconds around the moments in them. */
  cuts?: readonly TrimSection[]
}

export interface HandoffRequest extends Omit<ClipsExportRequest, 'target' | 'cuts'> {
  target: HandoffTarget
  /** False writes the file without starting the editor. */
  launch?: boolean
}

export type SessionExport =
  | { ok: true; folder: string; subclips: number; moments: number; skipped: number }
  | Refused<'no-clip' | 'no-ffmpeg' | 'cancelled' | 'no-space' | 'failed' | 'busy'>

export type Handoff =
  | { ok: true; fileName: string; launched: boolean; moments: number }
  | Refused<'bad-request' | 'no-clip' | 'unreadable' | 'no-files' | 'no-ffmpeg' | 'write-failed'>

export type ClipsExport =
  | { ok: true; folderName: string; clips: number; skipped: number; launched: boolean }
  | Refused<
      | 'bad-request'
      | 'no-clip'
      | 'unreadable'
      | 'no-files'
      | 'no-ffmpeg'
      | 'no-moments'
      | 'no-space'
      | 'failed'
      | 'busy'
    >

export interface ExportProgress {
  clipId: string
  done: number
  total: number
}

/** Clips and recordings on their way to a video editor. */
export const exportFamily = {
  session: request<(request: { clipId: string }) => SessionExport>('export:session'),
  handoff: request<(request: HandoffRequest) => Handoff>('export:handoff'),
  clips: request<(request: ClipsExportRequest) => ClipsExport>('export:clips'),
  onProgress: event<ExportProgress>('export:progress'),
}

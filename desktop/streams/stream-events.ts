import type { ObsStatus } from '../../shared/bridge/obs.ts'
import type { FrameRegion, RecordingPause } from '../../shared/records/vod.ts'
import type { Listen } from '../../shared/news.ts'

/** What the streaming program tells of a broadcast. All times are epoch milliseconds. */

export interface StreamStart {
  sessionClientId: string
  startedMs: number
  obsVersion?: string
}

export interface StreamEnd {
  sessionClientId: string
  startedMs: number
  endedMs: number
}

/** One file of a recording. */
export interface RecordedFile {
  /** Null when the streaming program did not name it. */
  path: string | null
  t0Ms: number
  endedMs: number
  pauses?: RecordingPause[]
}

export interface FinishedRecording {
  /** Null when it ran outside any stream. */
  sessionClientId: string | null
  streamStartedMs: number | null
  streamEndedMs: number | null
  files: RecordedFile[]
  /** Missing if nobody saw its end. More exact than the times of its files, which are told early or late. */
  lastPictureMs?: number
  recordDirectory?: string
  startedByKestova: boolean
  /** It is no longer followed, but may still go on: its last file may still grow. */
  interrupted: boolean
}

export interface CameraChange {
  sessionClientId: string
  atMs: number
  region: FrameRegion | null
}

/** The streaming program, as everything sees it that lives from its streams. */
export interface StreamSource {
  status(): ObsStatus
  onStreamStarted: Listen<StreamStart>
  onStreamStopped: Listen<StreamEnd>
  onRecordingFinished: Listen<FinishedRecording>
  onCameraChanged: Listen<CameraChange>
}

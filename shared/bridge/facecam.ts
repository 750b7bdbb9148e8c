import { request } from './define.ts'

type FacecamBurnProblem =
  | 'no-clip'
  | 'no-manifest'
  | 'no-facecam'
  | 'already-running'
  | 'facecam-missing'
  | 'ffmpeg-missing'
  | 'no-clean-take'
  | 'render-failed'
  | 'replace-failed'

export type FacecamBurnResult = { ok: true; output: string } | { ok: false; reason: FacecamBurnProblem }

export const facecam = {
  /** Draws the camera into a clip; `media.removeClipCamera` takes it out again. */
  burn: request<(clip: { clipId: string }) => FacecamBurnResult>('facecam:burn'),
}

/** The encoders that a recording can use, the ones of graphics cards first. Lists of encoders keep this order. */
export const VIDEO_ENCODERS = [
  'obs_nvenc_h264_tex',
  'obs_nvenc_hevc_tex',
  'obs_nvenc_av1_tex',
  'h264_texture_amf',
  'h265_texture_amf',
  'av1_texture_amf',
  'obs_qsv11_v2',
  'obs_qsv11_hevc',
  'obs_qsv11_av1',
  'obs_x264',
  'ffmpeg_svt_av1',
  'ffmpeg_aom_av1',
] as const
export type VideoEncoder = (typeof VIDEO_ENCODERS)[number]

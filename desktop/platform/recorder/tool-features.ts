import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { VideoEncoder } from '../../../shared/video-encoders.ts'
import { type GraphicsCard, mayHaveCard } from './graphics-cards-by-system.ts'

const execute = promisify(execFile)
const PROBE_TIMEOUT_MS = 8_000

/** What the media tool of this machine can do for a recording. */
export interface ToolFeatures {
  encoders: readonly EncoderFeature[]
  /** Whether it hears the system's sound server. */
  pulse: boolean
  /** The option that asks for an even frame rate; old versions know only the first name. */
  frameRateMode: '-vsync' | '-fps_mode'
}

interface EncoderFeature {
  type: VideoEncoder
  name: string
  codec: string
}

/** The replay buffer is a transport stream, which does not carry AV1. */
const knownEncoders: readonly (EncoderFeature & { card?: GraphicsCard })[] = [
  { type: 'obs_nvenc_h264_tex', name: 'NVIDIA H.264', codec: 'h264_nvenc', card: 'nvidia' },
  { type: 'obs_nvenc_hevc_tex', name: 'NVIDIA HEVC', codec: 'hevc_nvenc', card: 'nvidia' },
  { type: 'h264_texture_amf', name: 'AMD H.264', codec: 'h264_amf', card: 'amd' },
  { type: 'h265_texture_amf', name: 'AMD HEVC', codec: 'hevc_amf', card: 'amd' },
  { type: 'obs_qsv11_v2', name: 'Intel H.264', codec: 'h264_qsv', card: 'intel' },
  { type: 'obs_qsv11_hevc', name: 'Intel HEVC', codec: 'hevc_qsv', card: 'intel' },
  { type: 'obs_x264', name: 'Software (x264)', codec: 'libx264' },
]

export async function readToolFeatures(ffmpegPath: string): Promise<ToolFeatures> {
  const ask = async (...args: string[]) => {
    const answer = await execute(ffmpegPath, ['-hide_banner', ...args], {
      timeout: PROBE_TIMEOUT_MS,
      windowsHide: true,
    })
    return answer.stdout
  }
  const [codecs, devices, options] = await Promise.all([ask('-encoders'), ask('-devices'), ask('-h', 'long')])
  const offered = knownEncoders.filter(
    ({ codec, card }) => codecs.includes(` ${codec} `) && (!card || mayHaveCard(card)),
  )
  // The tool lists the encoders it was built with; only a try shows whether the graphics card has them.
  const working = await Promise.all(offered.map(({ codec, card }) => !card || encodesOneFrame(ffmpegPath, codec)))
  return {
    encoders: offered.filter((_, index) => working[index]).map(({ type, name, codec }) => ({ type, name, codec })),
    pulse: /^ D.? *pulse /m.test(devices),
    frameRateMode: options.includes('-fps_mode') ? '-fps_mode' : '-vsync',
  }
}

async function encodesOneFrame(ffmpegPath: string, codec: string) {
  const picture = ['-f', 'lavfi', '-i', 'nullsrc=s=320x240', '-frames:v', '1']
  const args = ['-v', 'error', ...picture, '-c:v', codec, '-f', 'null', '-']
  return execute(ffmpegPath, args, { timeout: PROBE_TIMEOUT_MS, windowsHide: true }).then(
    () => true,
    () => false,
  )
}

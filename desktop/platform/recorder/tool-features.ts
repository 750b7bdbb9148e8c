import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { VideoEncoder } from '../../../shared/video-encoders.ts'
import { argList } from '../../media/tool/arg-list.ts'
import { type GraphicsCard, mayHaveCard } from './graphics-cards-by-system.ts'

const execute = promisify(execFile)
const PROBE_TIMEOUT_MS = 8_000

/** What the media tool of this machine can do for a recording. */
export interface ToolFeatures {
  version: string
  /** Those that work, the one to take first. */
  encoders: readonly EncoderFeature[]
  /** Whether it has a device or source of that name. */
  opens(name: string): boolean
  /** The option that asks for an even frame rate; old versions know only the first name. */
  frameRateMode: '-vsync' | '-fps_mode'
}

export interface EncoderFeature {
  /** Players choose among the encoders that settings know; the system's own is taken where none of those works. */
  type: VideoEncoder | 'h264_mf'
  name: string
  /** The tool's arguments that choose it. */
  codec: readonly string[]
  /** The presets that the tool knows for it: they differ from one version to the next. Missing where all are known. */
  presets?: readonly string[]
}

export const SOFTWARE_ENCODER: EncoderFeature = {
  type: 'obs_x264',
  name: 'Software (x264)',
  codec: argList`-c:v libx264`,
}

/** The replay buffer is a transport stream, which does not carry AV1. */
const cardEncoders: readonly (EncoderFeature & { card?: GraphicsCard })[] = [
  { type: 'obs_nvenc_h264_tex', name: 'NVIDIA H.264', codec: argList`-c:v h264_nvenc`, card: 'nvidia' },
  { type: 'obs_nvenc_hevc_tex', name: 'NVIDIA HEVC', codec: argList`-c:v hevc_nvenc`, card: 'nvidia' },
  { type: 'h264_texture_amf', name: 'AMD H.264', codec: argList`-c:v h264_amf`, card: 'amd' },
  { type: 'h265_texture_amf', name: 'AMD HEVC', codec: argList`-c:v hevc_amf`, card: 'amd' },
  { type: 'obs_qsv11_v2', name: 'Intel H.264', codec: argList`-c:v h264_qsv`, card: 'intel' },
  { type: 'obs_qsv11_hevc', name: 'Intel HEVC', codec: argList`-c:v hevc_qsv`, card: 'intel' },
  // Without this option Windows would encode on the processor.
  { type: 'h264_mf', name: 'Windows H.264', codec: argList`-c:v h264_mf -hw_encoding 1` },
]

const isListed = (name: string, list: string) => new RegExp(String.raw`^ *\S+ +${name} `, 'm').test(list)

async function ask(ffmpegPath: string, ...question: string[]) {
  const options = { timeout: PROBE_TIMEOUT_MS, windowsHide: true }
  return (await execute(ffmpegPath, ['-hide_banner', ...question], options)).stdout
}

export async function readToolFeatures(ffmpegPath: string): Promise<ToolFeatures> {
  const [version, codecs, devices, filters, options] = await Promise.all([
    ask(ffmpegPath, '-version'),
    ask(ffmpegPath, '-encoders'),
    ask(ffmpegPath, '-devices'),
    ask(ffmpegPath, '-filters'),
    ask(ffmpegPath, '-h', 'long'),
  ])
  const offered = cardEncoders.filter(({ codec: [, name = ''] }) => isListed(name, codecs))
  return {
    version: /version (\S+)/.exec(version)?.[1] ?? '',
    encoders: [...(await findWorking(ffmpegPath, offered)), SOFTWARE_ENCODER],
    opens: (name) => isListed(name, devices) || isListed(name, filters),
    frameRateMode: options.includes('-fps_mode') ? '-fps_mode' : '-vsync',
  }
}

/** The tool's help has each option on a line of its own, and its values on those after it, further to the right. */
async function readPresets(ffmpegPath: string, [, name]: readonly string[]) {
  const help = await ask(ffmpegPath, '-h', `encoder=${name}`).catch(() => '') // it records without a preset, too
  const [, values = ''] = /^ *-preset [^\n]*\n((?: {5}[^\n]*\n)*)/m.exec(help) ?? []
  return [...values.matchAll(/^ +(\S+)/gm)].map(([, preset = '']) => preset)
}

/** The tool lists the encoders that it was built with; only a try shows whether the graphics card has them. */
async function findWorking(ffmpegPath: string, offered: typeof cardEncoders) {
  const working: EncoderFeature[] = []
  const missing = new Set<GraphicsCard | undefined>()
  // One after the other: a driver that is too old may take seconds to say so, and a game is about to start.
  for (const { card, ...encoder } of offered) {
    if (card && (missing.has(card) || !mayHaveCard(card))) continue
    const complaint = await tryOneFrame(ffmpegPath, encoder.codec)
    if (complaint === undefined) working.push({ ...encoder, presets: await readPresets(ffmpegPath, encoder.codec) })
    else {
      missing.add(card)
      console.log(`[recorder] ${encoder.name} does not work here: ${complaint}`)
    }
  }
  return working
}

/** Why this encoder doesn't work; undefined when it does. */
async function tryOneFrame(ffmpegPath: string, codec: readonly string[]) {
  const picture = argList`-v error -f lavfi -i nullsrc=s=1280x720 -frames:v 1 -pix_fmt nv12`
  const args = [...picture, ...codec, '-f', 'null', '-']
  return execute(ffmpegPath, args, { timeout: PROBE_TIMEOUT_MS, windowsHide: true }).then(
    () => undefined,
    ({ stderr, message }: Error & { stderr?: string }) => stderr?.trim().split(/\r?\n/)[0] || message,
  )
}

import { startProcess } from '../../processes/start-process.ts'
import { exactRate, isNtscRate, isWholeRate } from './frame-rates.ts'
import { plainInputs } from './plain-inputs.ts'

type StreamKind = 'video' | 'audio' | 'subtitle' | 'data' | 'other'

/** How to read the colours of a picture with high dynamic range. */
export interface HdrColors {
  space: string
  primaries: string
  transfer: string
}

/** The two ways in which pictures of usual brightness store red, green and blue. */
export type ColorMatrix = 'smpte170m' | 'bt709'

interface StreamRecord {
  /** The stream's number within its file. */
  index: number
  kind: StreamKind
  codec: string
  isDefault: boolean
  channelLayout?: string
  channels?: number
  sampleRateHz?: number
  width?: number
  height?: number
  /** The picture lies on its side in the file, as phones record it; ffmpeg puts it upright. */
  isTurned?: true
  /** With the frames that a recording left out because nothing had changed. */
  fps?: number
  /** Given where the file says it. */
  colors?: ColorMatrix
  hdr?: HdrColors
  language?: string
  title?: string
  handlerName?: string
}

export interface ProbeResult {
  /** The container's names, comma-separated. */
  formatName: string
  durationSec?: number
  streams: StreamRecord[]
}

const MIN_HD_HEIGHT = 720
/** The frame rates to choose from for a recording with an uneven rate. */
const FINE_RATES = [60, 120, 240]
/** Finer steps aren't a frame rate, only the precision of the file's times. */
const MAX_STEPS = 200
const PROBE_TIMEOUT_MS = 15_000
const MAX_BANNER_CHARS = 256_000

const KINDS: readonly string[] = ['video', 'audio', 'subtitle', 'data'] satisfies StreamKind[]
const LAYOUT_CHANNELS: Readonly<Record<string, number>> = {
  mono: 1,
  stereo: 2,
  '2.1': 3,
  quad: 4,
  '4.0': 4,
  '5.0': 5,
  '5.1': 6,
  '6.1': 7,
  '7.1': 8,
}

/** Reads what ffmpeg says about a file. Nothing means that the file cannot be used: empty, cut off, or no media. */
export function probeStreams(ffmpegPath: string, file: string): Promise<ProbeResult | undefined> {
  return new Promise((resolve) => {
    const giveUp = (reason: string, error?: unknown) => {
      console.warn(`[probe-streams] ${reason}`, ...(error === undefined ? [] : [error]))
      resolve(undefined)
    }
    let child
    try {
      child = startProcess(ffmpegPath, plainInputs(['-hide_banner', '-i', file]))
    } catch (error) {
      giveUp('ffmpeg spawn failed', error)
      return
    }
    let banner = ''
    let isOverCap = false
    let isSettled = false
    const timeout = setTimeout(() => {
      isSettled = true
      child.kill('SIGKILL')
      giveUp('ffmpeg probe timed out')
    }, PROBE_TIMEOUT_MS)

    child.stdin.on('error', () => {}).end()
    child.stdout.resume()
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      if (banner.length >= MAX_BANNER_CHARS) isOverCap = true
      else banner += text
    })
    child.on('error', (error) => {
      clearTimeout(timeout)
      isSettled = true
      giveUp('ffmpeg probe failed', error)
    })
    child.on('close', () => {
      clearTimeout(timeout)
      if (isSettled) return
      if (isOverCap)
        giveUp(
          'ffmpeg banner exceeded the cap — reporting the file as unreadable rather than parsing a partial stream list',
        )
      else resolve(parseFfmpegBanner(banner))
    })
  })
}

/** Parses what ffmpeg prints about its first input. */
export function parseFfmpegBanner(banner: string): ProbeResult | undefined {
  let result: ProbeResult | undefined
  let stream: StreamRecord | undefined
  for (const line of banner.split(/\r?\n/).map((each) => each.trim())) {
    const input = /^Input #\d+, (.+?), from /.exec(line)
    if (input) {
      if (result) break
      result = { formatName: input[1]?.trim() ?? '', streams: [] }
      continue
    }
    if (!result) continue

    if (line.startsWith('Duration:')) {
      stream = undefined
      const clock = /^Duration: (\d+):(\d\d):(\d\d(?:\.\d+)?)/.exec(line)
      if (clock) result.durationSec = Number(clock[1]) * 3600 + Number(clock[2]) * 60 + Number(clock[3])
      continue
    }

    const found = /^Stream #(\d+):(\d+)(?:\[[^\]]*\])?(?:\(([^)]*)\))?: (\w+): (.*)$/.exec(line)
    if (found) {
      const [, inputNumber, index, language, kind = '', description = ''] = found
      if (inputNumber !== '0') break
      stream = {
        index: Number(index),
        kind: asKind(kind),
        ...parseStreamLine(description),
        ...(language ? { language } : {}),
      }
      result.streams.push(stream)
      continue
    }

    const metadata = stream && /^(\w[\w -]*?)\s*:\s*(.*)$/.exec(line)
    if (!stream || !metadata) continue
    const [, key = '', value = ''] = metadata
    if (key.toLowerCase() === 'title') stream.title = value
    if (key.toLowerCase() === 'handler_name') stream.handlerName = value
    if (/^display ?matrix$/i.test(key) && /rotation of -?(?:90|270)\./.test(value)) stream.isTurned = true
  }
  return result
}

function asKind(word: string): StreamKind {
  const kind = word.toLowerCase()
  return KINDS.includes(kind) ? (kind as StreamKind) : 'other'
}

/** Parses a stream's description, such as "h264 (High), yuv420p, 1280x720, 60 fps (default)". */
function parseStreamLine(description: string): Omit<StreamRecord, 'index' | 'kind'> {
  const parts = description.split(',').map((part) => part.trim())
  const firstMatch = (pattern: RegExp) => parts.map((part) => pattern.exec(part)).find((match) => match)

  const layout = parts.find((part) => Object.hasOwn(LAYOUT_CHANNELS, part))
  const stated = /(\d+) channels?\b/.exec(description)?.[1]
  const channels = stated ? Number(stated) : layout && LAYOUT_CHANNELS[layout]
  const sampleRate = /(\d+) Hz/.exec(description)?.[1]
  const size = firstMatch(/^(\d+)x(\d+)/)
  const [, average] = firstMatch(/^(\d+(?:\.\d+)?) fps/) ?? []
  const [, steps] = firstMatch(/^(\d+(?:\.\d+)?) tbr/) ?? []
  const [, matrix = ''] = /\((?:tv|pc), (bt709|bt470bg|smpte170m)\b/.exec(description) ?? []
  const [, space, primaries, transfer] = /([\w-]+)\/([\w-]+)\/(smpte2084|arib-std-b67)/.exec(description) ?? []
  return {
    codec: /^[^\s(]*/.exec(parts[0] ?? '')?.[0] ?? '',
    isDefault: description.includes('(default)'),
    ...(layout ? { channelLayout: layout } : {}),
    ...(channels ? { channels } : {}),
    ...(sampleRate ? { sampleRateHz: Number(sampleRate) } : {}),
    ...(size ? { width: Number(size[1]), height: Number(size[2]) } : {}),
    ...(average ? { fps: steadyRate(Number(average), Number(steps)) } : {}),
    ...(matrix ? { colors: matrix === 'bt709' ? matrix : 'smpte170m' } : {}),
    ...(space && primaries && transfer ? { hdr: { space, primaries, transfer } } : {}),
  }
}

/** Whether this is a real frame rate: a whole number, or a thousandth less. All others are averages. */
const isRate = (fps: number) => isWholeRate(fps) || isNtscRate(fps)

/** Finds the frame rate from the average and the smallest step between frames that the tool reports. */
function steadyRate(average: number, steps: number): number {
  const told = steps >= average - 1 && steps <= MAX_STEPS ? steps : average
  return isRate(told) ? exactRate(told) : (FINE_RATES.find((rate) => rate > told) ?? told)
}

export const audioStreams = (probe: ProbeResult) => probe.streams.filter(({ kind }) => kind === 'audio')

/** A file that can't be read may have some. */
export async function hasSound(ffmpegPath: string, file: string): Promise<boolean> {
  const probe = await probeStreams(ffmpegPath, file)
  return !probe || audioStreams(probe).length > 0
}

/** The size in which the picture is shown. */
export function videoSize(probe: ProbeResult): { width: number; height: number } | undefined {
  for (const { kind, width, height, isTurned } of probe.streams)
    if (kind === 'video' && width && height) return isTurned ? { width: height, height: width } : { width, height }
  return undefined
}

/** Frames a second of the picture. */
export const frameRate = (probe: ProbeResult) => probe.streams.find(({ kind, fps }) => kind === 'video' && fps)?.fps

export interface PictureFacts {
  /** How the picture stores red, green and blue. */
  colors: ColorMatrix
  /** It has high dynamic range. */
  isHdr: boolean
  fps: number | undefined
}

/** If the file doesn't tell how it stores colours, video players assume the older way for small pictures. */
export function pictureFacts(probe: ProbeResult): PictureFacts {
  const { colors, hdr, height = MIN_HD_HEIGHT } = probe.streams.find(({ kind }) => kind === 'video') ?? {}
  return {
    colors: colors ?? (height < MIN_HD_HEIGHT ? 'smpte170m' : 'bt709'),
    isHdr: hdr !== undefined,
    fps: frameRate(probe),
  }
}

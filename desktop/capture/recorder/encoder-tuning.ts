/*
 * Fits the recorder's built settings to the player's limits and to the current load tier, and
 * picks and describes the encoder. The settings object is changed in place, step by step, and a
 * step that fails is logged without stopping the others. The encoder's type string is sorted into
 * a family, which decides the preset keys that are written. Choosing an encoder needs the list of
 * available ones, and the description reads the settings as they stand when it is called.
 */
import type { CaptureSettings, RecorderInformation } from '../../platform/game-platform.ts'

export const SOFTWARE_ENCODER = 'obs_x264'

/** How hard the recorder may work; it goes up each time the machine cannot keep pace. */
export type LoadTier = 0 | 1 | 2
export const LIGHTEST_TIER: LoadTier = 2

type EncoderFamily = 'nvenc' | 'amf' | 'qsv' | 'x264' | 'other'

/**
 * Two families are known by how the type begins and one by how it ends. A type that fits none
 * becomes 'other', which gets no presets and does not count as hardware.
 */
function familyOf(type: string): EncoderFamily {
  if (type.startsWith('obs_nvenc_')) return 'nvenc'
  if (type.endsWith('_amf')) return 'amf'
  if (type.startsWith('obs_qsv11')) return 'qsv'
  return type === SOFTWARE_ENCODER ? 'x264' : 'other'
}

export const isHardwareEncoder = (type: string) => ['nvenc', 'amf', 'qsv'].includes(familyOf(type))

interface Tier {
  /** The most lines of the picture and kilobits a second; 0 means no limit of its own. */
  height: number
  bitrate: number
  x264: string
  isLight: boolean
}
/**
 * The hardware families look only at `isLight`, so for them tiers 1 and 2 differ just in height
 * and bitrate; x264 also changes its preset at every tier.
 */
const tiers: Readonly<Record<LoadTier, Tier>> = {
  0: { height: 0, bitrate: 0, x264: 'veryfast', isLight: false },
  1: { height: 720, bitrate: 6000, x264: 'superfast', isLight: true },
  2: { height: 480, bitrate: 4000, x264: 'ultrafast', isLight: true },
}

function presetsOf(type: string, { x264, isLight }: Tier): Record<string, unknown> {
  switch (familyOf(type)) {
    case 'x264':
      return { preset: x264 }
    case 'nvenc':
      return { lookahead: false, psycho_aq: false, ...(isLight && { preset: 'p1', multipass: 'disabled' }) }
    case 'amf':
      return isLight ? { preset: 'speed' } : {}
    case 'qsv':
      return isLight ? { target_usage: 'TU7' } : {}
    default:
      return {}
  }
}

/** The smaller of two limits, of which 0 is none. */
const capped = (setting: number, cap: number) => (cap === 0 ? setting : setting === 0 ? cap : Math.min(setting, cap))

/**
 * Halving, rounding and doubling gives an even size of at least 2, so 853.3 becomes 854.
 */
const evenRound = (size: number) => Math.max(2, Math.round(size / 2) * 2)

/**
 * Scales the output down to the limit and keeps its proportions: 1920x1080 with a limit of 480
 * becomes 854x480. It never enlarges.
 */
function limitHeight(video: CaptureSettings['videoSettings'], limit: number) {
  // This is set even when the size is unknown and the function returns early below, so the limit
  // is still passed on.
  if (limit > 0) video.maxHeight = limit
  const width = video.outputWidth ?? video.baseWidth
  const height = video.outputHeight ?? video.baseHeight
  if (!width || !height || limit === 0 || height <= limit) return
  video.outputWidth = evenRound((width * limit) / height)
  video.outputHeight = limit
}

function attempt(what: string, change: () => void) {
  try {
    change()
  } catch (error) {
    console.warn(`[recorder] could not ${what}`, error)
  }
}

/** Sets size, bitrate and presets of built settings. What the package does not let us change stays as it is. */
export function tuneSettings(
  settings: CaptureSettings,
  options: {
    tier: LoadTier
    captureHeight: number
    bitrateKbps: number
    canvas?: { width: number; height: number } | undefined
  },
): void {
  const { canvas, captureHeight, bitrateKbps } = options
  const tier = tiers[options.tier]
  attempt('set keyframe interval', () => {
    settings.videoEncoderSettings.keyint_sec = 1
  })
  attempt('apply the encoder load settings', () => {
    const { type } = settings.videoEncoderSettings
    // With 8000 kbps asked for, tier 1 writes 6000 and tier 0 leaves 8000. The presets are spread
    // last and add their keys to those already there.
    Object.assign(settings.videoEncoderSettings, {
      bitrate: capped(bitrateKbps, tier.bitrate),
      ...presetsOf(type, tier),
    })
  })
  // This has to come before the height cap, which reads the output size written here and would
  // otherwise be overwritten by the full canvas.
  if (canvas)
    attempt('size the window-capture canvas', () => {
      const { width, height } = canvas
      const size = { baseWidth: width, outputWidth: width, baseHeight: height, outputHeight: height }
      Object.assign(settings.videoSettings, size)
    })
  // A capture height of 1080 gives a limit of 720 at tier 1 and stays 1080 at tier 0; a height of
  // 0 leaves the tier's limit alone in force.
  attempt('apply the capture height cap', () => limitHeight(settings.videoSettings, capped(captureHeight, tier.height)))
}

export interface AvailableEncoder {
  type: string
  name: string
}

/**
 * Encoders without a type are dropped since they could not be asked for, and a missing name is
 * replaced by the type.
 */
export const availableEncoders = (information: RecorderInformation): AvailableEncoder[] =>
  (information.video?.encoders ?? []).flatMap(({ type, name }) => (type ? [{ type, name: name || type }] : []))

/** The encoder to ask for; nothing leaves the choice to the package. */
export function chooseEncoder(wanted: string, available: readonly AvailableEncoder[]): string | undefined {
  if (wanted === 'auto') return undefined
  if (available.some(({ type }) => type === wanted)) return wanted
  console.warn(`[recorder] encoder ${wanted} is not available on this machine — using the recorder's default`)
  return undefined
}

const UNKNOWN = 'unknown'
const listed = (items: readonly string[] | undefined) => (items ? `[${items.join(', ')}]` : UNKNOWN)
const sized = (width: number | undefined, height: number | undefined) =>
  width && height ? `${width}x${height}` : UNKNOWN

/** What records now, in one line for the log. */
export function describeSetup(settings: CaptureSettings, information: RecorderInformation): string {
  // A log line must not break a recording, so a missing section, such as no video information,
  // turns the whole text into 'unknown'.
  try {
    const { baseWidth, baseHeight, outputWidth, outputHeight, fps } = settings.videoSettings
    const { type, bitrate } = settings.videoEncoderSettings
    const { encoders, adapters } = information.video
    const gpus = adapters?.map(({ name, driver }) => (driver ? `${name} (driver ${driver})` : name))
    return [
      `encoder=${type || UNKNOWN}`,
      `available=${listed(encoders?.map((encoder) => encoder.type))}`,
      `gpus=${listed(gpus)}`,
      `base=${sized(baseWidth, baseHeight)}`,
      `output=${sized(outputWidth ?? baseWidth, outputHeight ?? baseHeight)}`,
      `fps=${fps ?? UNKNOWN}`,
      `bitrate=${bitrate ? `${bitrate}kbps` : UNKNOWN}`,
    ].join(' ')
  } catch {
    return UNKNOWN
  }
}

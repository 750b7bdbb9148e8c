import { EVEN_SOUND, FILL_GAPS } from '../clips/clip-jobs.ts'
import { LIMITER } from '../sound/limiter.ts'
import { argList, decimal } from '../tool/arg-list.ts'
import { CompositionError, requirePath } from './checks.ts'

interface SoundCue {
  source: string
  startSec: number
  durationSec: number
  gain: number
}

export interface CompositionAudio {
  mode: 'mute' | 'copy' | 'encode'
  /** Layers, by their place in the job, whose sound joins the mix. */
  mixLayers?: readonly number[] | undefined
  cues?: readonly SoundCue[] | undefined
  /** False when the clip is a silent film. */
  baseHasAudio?: boolean | undefined
  /** Length of the silence that cues of a silent film are laid on. */
  silentBedSec?: number | undefined
  /** A sound stream of the clip that stays beside the mix, as it is. */
  keepAudioStream?: number | undefined
}

/** One sound of the mix: where it comes from, how it is moved in time, how loud it is. */
interface Sound {
  pad: string
  timing: string
  gain: number
}

/** What the mix needs to know of a layer. */
interface LayerSound {
  kind: string
  startSec?: number | undefined
  inSec?: number | undefined
}

export interface LayerSounds {
  layers: readonly LayerSound[]
  /** The number of a layer's input; captions have none. */
  inputs: ReadonlyMap<LayerSound, number>
}

const BITRATE = '192k'
/**
 * The mix takes the format of its poorest sound, so one channel would make the whole clip mono. A single channel is
 * played by both sides at its full loudness.
 */
const SAME_FORMAT = 'pan=stereo|FL=FL+FC|FR=FR+FC,aresample=48000'
/** More than any clip has; the filter wants a delay for every channel. */
const MAX_CHANNELS = 8

const delay = (sec = 0) =>
  sec > 0 ? `adelay=${Array.from({ length: MAX_CHANNELS }, () => Math.round(sec * 1000)).join('|')},` : ''

/** The inputs that sound cues need, numbered from `firstInput`. */
export function cueInputs(audio: CompositionAudio, firstInput: number): { args: string[]; sounds: Sound[] } {
  const { cues = [], baseHasAudio = true, silentBedSec = 0 } = audio
  const args: string[] = []
  const sounds: Sound[] = []
  if (cues.length === 0) return { args, sounds }
  if (!baseHasAudio) {
    if (!Number.isFinite(silentBedSec) || silentBedSec <= 0)
      throw new CompositionError(
        'audio.cues over a silent base need audio.silentBedSec, the length of the track to lay them on',
      )
    args.push(...argList`-f lavfi -t ${decimal(silentBedSec)} -i anullsrc=channel_layout=stereo:sample_rate=48000`)
    sounds.push({ pad: `${firstInput}:a`, timing: '', gain: 1 })
  }
  for (const cue of cues) {
    sounds.push({ pad: `${firstInput + sounds.length}:a`, timing: cueTiming(cue), gain: cue.gain })
    args.push('-i', requirePath(cue.source, 'audio cue'))
  }
  return { args, sounds }
}

function cueTiming({ startSec, durationSec, gain }: SoundCue) {
  if (!Number.isFinite(startSec) || !Number.isFinite(durationSec) || startSec < 0 || durationSec <= 0)
    throw new CompositionError(
      `an audio cue must start at or after 0 and play for some time, got ${startSec}+${durationSec}`,
    )
  if (!Number.isFinite(gain) || gain < 0)
    throw new CompositionError(`an audio cue's gain must be 0 or more, got ${gain}`)
  return `atrim=duration=${decimal(durationSec)},asetpts=PTS-STARTPTS,${delay(startSec)}`
}

function layerSound({ layers, inputs }: LayerSounds, index: number): Sound {
  const layer = layers[index]
  if (!layer) throw new CompositionError(`audio.mixLayers references layer ${index}, which does not exist`)
  const { kind, startSec, inSec = 0 } = layer
  const input = inputs.get(layer)
  if (input === undefined)
    throw new CompositionError(`audio.mixLayers references a ${kind} layer, which contributes no audio`)
  const from = decimal(inSec)
  const skip = kind === 'facecam' && inSec > 0 ? `atrim=start=${from},asetpts=PTS-${from}/TB,` : ''
  return { pad: `${input}:a`, timing: skip + delay(startSec), gain: 1 }
}

/** The filter steps and the arguments that give the output its sound. */
export function mixAudio(
  audio: CompositionAudio,
  layers: LayerSounds,
  cueSounds: readonly Sound[],
): { steps: string[]; args: string[] } {
  const { mode, mixLayers = [], baseHasAudio = true, keepAudioStream } = audio
  if (mixLayers.length === 0 && cueSounds.length === 0) return { steps: [], args: plainAudio(mode) }
  if (mode !== 'encode')
    throw new CompositionError(
      `audio.${cueSounds.length > 0 ? 'cues' : 'mixLayers'} requires audio.mode 'encode' — a mix cannot be stream-copied`,
    )

  const layerSounds = mixLayers.map((index) => layerSound(layers, index))
  // The first sound sets the mix's length: the clip's own, else the silence in its place.
  const sounds = baseHasAudio
    ? [{ pad: '0:a', timing: `${FILL_GAPS},`, gain: 1 }, ...layerSounds, ...cueSounds]
    : [...cueSounds.slice(0, 1), ...layerSounds, ...cueSounds.slice(1)]
  const codec =
    keepAudioStream === undefined
      ? argList`-c:a aac -b:a ${BITRATE}`
      : argList`-map 0:a:${keepAudioStream} -c:a:0 aac -b:a:0 ${BITRATE} -c:a:1 copy`

  const [first, ...others] = sounds
  if (first && others.length === 0) {
    if (!first.timing) return { steps: [], args: ['-map', first.pad, ...codec] }
    return { steps: [`[${first.pad}]${first.timing.slice(0, -1)}[aout]`], args: ['-map', '[aout]', ...codec] }
  }
  const count = sounds.length
  const steps = sounds.map(({ pad, timing, gain }, index) => {
    const volume = `volume=${decimal(gain * count)}` // the mix divides each by their number
    return `[${pad}]${timing}${SAME_FORMAT},${volume}${index > 0 ? ',apad' : ''}[amix${index}]`
  })
  const labels = sounds.map((_, index) => `[amix${index}]`).join('')
  steps.push(`${labels}amix=inputs=${count}:duration=first:dropout_transition=0,${LIMITER}[aout]`)
  return { steps, args: ['-map', '[aout]', ...codec] }
}

function plainAudio(mode: string) {
  if (mode === 'mute') return ['-an']
  if (mode === 'copy') return argList`-map 0:a? -c:a copy`
  if (mode === 'encode') return [...argList`-map 0:a?`, ...EVEN_SOUND, ...argList`-c:a aac -b:a ${BITRATE}`]
  throw new CompositionError(`unknown audio mode: ${mode}`)
}

import { existsSync } from 'node:fs'
import type { TranscribedAudio } from '../../../shared/bridge/captions.ts'
import type { ManifestTracks } from '../../../shared/records/clip-manifest.ts'
import { argList } from '../tool/arg-list.ts'
import { runFfmpeg, runJob } from '../tool/run-ffmpeg.ts'

/** The sound track with a clip's speech. */
export interface VoiceTrack {
  kind: 'mic' | 'mix'
  /** What the media tool is to read, and which of its streams. */
  input: string[]
}

const MIN_TIMEOUT_MS = 60_000
const CLIPPED_SHARE = 0.0001
const LOG_CHARS = 32_000

const timeoutFor = (durationSec: number) => Math.max(MIN_TIMEOUT_MS, Math.ceil(durationSec) * 2000)

/** Nothing for a clip in which the player's voice has no track of its own, unless everybody may be heard. */
export function findVoiceTrack(
  clipPath: string,
  { micSidecarWav, micStreamIndex, voiceInMix }: ManifestTracks,
  audio?: TranscribedAudio,
): VoiceTrack | undefined {
  const mix: VoiceTrack = { kind: 'mix', input: argList`-i ${clipPath} -map 0:a:0` }
  if (audio === 'everything') {
    console.log('[captions] transcribing the full mix at the user’s request — captions may carry other voices')
    return mix
  }
  if (micSidecarWav && existsSync(micSidecarWav)) return { kind: 'mic', input: ['-i', micSidecarWav] }
  if (micStreamIndex !== undefined) return { kind: 'mic', input: argList`-i ${clipPath} -map 0:${micStreamIndex}` }
  if (!voiceInMix) return undefined
  console.log('[captions] transcribing the stream’s mix — the creator’s voice has no track of its own')
  return mix
}

/** Writes a voice as the speech tool wants it. */
export const extractVoice = (
  ffmpegPath: string,
  { input }: VoiceTrack,
  wavFile: string,
  durationSec: number,
  signal?: AbortSignal,
): Promise<void> => {
  const args = [...argList`-y`, ...input, ...argList`-vn -ac 1 -ar 16000 -c:a pcm_s16le -f wav ${wavFile}`]
  return runJob(ffmpegPath, { args, timeoutMs: timeoutFor(durationSec), label: 'voice' }, { signal })
}

/** Tells the log how loud a microphone is: of an overdriven one the speech tool understands little. */
export async function checkMicrophoneLevel(
  ffmpegPath: string,
  { input }: VoiceTrack,
  durationSec: number,
  signal?: AbortSignal,
): Promise<void> {
  const isClipped = String.raw`aeval='gte(abs(val(ch))\,0.99)':c=same`
  const args = [...argList`-nostats -hide_banner`, ...input, '-vn', '-af', `astats,${isClipped},astats`]
  const { stderrTail } = await runFfmpeg(
    ffmpegPath,
    [...args, ...argList`-f null -`],
    timeoutFor(durationSec),
    'microphone level',
    { signal, tailChars: LOG_CHARS },
  )
  const last = (filter: number, what: string) =>
    Number([...stderrTail.matchAll(new RegExp(`Parsed_astats_${filter} .*\\] ${what}: (\\S+)`, 'g'))].at(-1)?.[1])
  const clippedShare = last(2, 'DC offset')
  const level = { maxDb: last(0, 'Peak level dB'), clippedPercent: Number((clippedShare * 100).toFixed(4)) }
  if (clippedShare > CLIPPED_SHARE) console.warn('[captions] the microphone is clipping in this clip', level)
  else console.log('[captions] microphone level', level)
}

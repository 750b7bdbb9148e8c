import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import { shiftCaptions } from '../captions/caption-cues.ts'
import { argList } from '../tool/arg-list.ts'
import { type JobControls, runJob } from '../tool/run-ffmpeg.ts'
import { readLoudness } from './loudness.ts'
import { isOwnTool, runWhisper, type VadSegment } from './speech-to-text.ts'
import {
  cuesOfTranscript,
  dropNoise,
  findUnheardTail,
  holdsTimedWords,
  readTranscript,
  remapToRecording,
  splitLongLines,
} from './transcript.ts'
import { followVoice } from './word-timing.ts'

/** Writes down what is said in recordings. */
export interface SpeechListener {
  listen(job: ListeningJob, controls?: JobControls): Promise<Heard>
}

interface ListeningJob {
  /** 16 kHz, one channel. */
  wavFile: string
  durationSec: number
  /** For the files that are written on the way; the caller deletes it. */
  workFolder: string
  language: string
  /** Names and words that may come up. */
  prompt?: string | undefined
  ffmpegPath: string
  toolPath: string
  modelPath: string
  /** The model's name for its way of timing words. */
  dtwPreset: string
  /** Tells speech from other sounds. */
  vadModelPath?: string | undefined
  /** Whether the graphics card has nothing else to do. */
  mayUseCard: boolean
}

interface Heard {
  cues: ManifestCaption[]
  /** How long somebody speaks, where that was looked for. */
  speechSec: number
}

/** Options that improve the result or speed, but fail with some models and machines. */
interface Aids {
  /** Times each word by the model's attention (dynamic time warping). */
  dtw: boolean
  /** Leaves out what is not speech. */
  vad: boolean
  /** Uses the graphics card, if there is a suitable one. */
  card: boolean
}

const TAIL_TIMEOUT_MS = 60_000

const isSame = (a: Aids, b: Aids) => a.dtw === b.dtw && a.vad === b.vad && a.card === b.card
const speechLength = (segments: readonly VadSegment[]) =>
  segments.reduce((sum, { origStartSec, origEndSec }) => sum + origEndSec - origStartSec, 0)

function nameOf({ dtw, vad }: Aids) {
  if (dtw && vad) return 'with DTW and VAD'
  if (dtw || vad) return dtw ? 'with DTW' : 'with VAD'
  return 'without DTW or VAD'
}

async function transcribe(job: ListeningJob, aids: Aids, controls: JobControls) {
  const outputBase = `${job.wavFile}.heard`
  const transcription = {
    ...job,
    outputBase,
    dtwPreset: aids.dtw ? job.dtwPreset : undefined,
    vadModelPath: aids.vad ? job.vadModelPath : undefined,
    onProcessor: !aids.card,
  }
  await rm(`${outputBase}.json`, { force: true })
  const segments = await runWhisper(job.toolPath, transcription, job.durationSec, controls)
  const lines = splitLongLines(readTranscript(await readFile(`${outputBase}.json`)))
  if (aids.vad && segments.length === 0 && holdsTimedWords(lines))
    throw new Error('whisper wrote words but logged no VAD segments')
  return { aids, segments, cues: cuesOfTranscript(remapToRecording(lines, segments)) }
}

/** The model sometimes stops before the end of the speech. This transcribes the rest separately. */
async function hearTail(job: ListeningJob, fromSec: number, aids: Aids, signal?: AbortSignal) {
  console.log('[captions] whisper stopped before the speech did; transcribing the rest on its own')
  const wavFile = join(job.workFolder, 'tail.wav')
  const args = argList`-y -ss ${fromSec.toFixed(3)} -i ${job.wavFile} -c:a pcm_s16le -f wav ${wavFile}`
  try {
    await runJob(job.ffmpegPath, { args, timeoutMs: TAIL_TIMEOUT_MS, label: 'speech tail' }, { signal })
    const { cues } = await transcribe({ ...job, wavFile }, aids, { signal })
    return shiftCaptions(cues, fromSec)
  } catch (error) {
    console.warn('[captions] could not transcribe the speech after the last line', error)
    return []
  }
}

export function createSpeechListener(): SpeechListener {
  /** Options that have failed on this machine, so that they aren't tried for each recording. */
  const broken: Aids = { dtw: false, vad: false, card: false }

  function attemptsFor({ toolPath, vadModelPath, mayUseCard }: ListeningJob): Aids[] {
    const isOwn = isOwnTool(toolPath)
    const best = {
      dtw: !isOwn && !broken.dtw,
      vad: vadModelPath !== undefined && !broken.vad,
      card: mayUseCard && !broken.card,
    }
    // A tool that was built here uses any graphics card, even one with a bad driver.
    const plain = { ...best, card: best.card && !isOwn }
    const all = [best, plain, { ...plain, vad: false }, { ...plain, dtw: false }, { ...plain, dtw: false, vad: false }]
    return all.filter((aids, index) => all.findIndex((each) => isSame(each, aids)) === index)
  }

  function noteBroken(worked: Aids, failed: readonly Aids[]) {
    const failedWith = (aid: keyof Aids) =>
      !worked[aid] && failed.some((aids) => isSame(aids, { ...worked, [aid]: true }))
    broken.dtw ||= failedWith('dtw')
    broken.vad ||= failedWith('vad')
    broken.card ||= failedWith('card')
  }

  /** Tries with less help when the tool fails with it. */
  async function transcribePatiently(job: ListeningJob, controls: JobControls) {
    const attempts = attemptsFor(job)
    for (const [index, aids] of attempts.entries()) {
      try {
        const heard = await transcribe(job, aids, controls)
        noteBroken(aids, attempts.slice(0, index))
        return heard
      } catch (error) {
        const next = attempts[index + 1]
        const isTimeout = error instanceof Error && error.message.endsWith('timed out')
        // After a time-out, only a try without the graphics card is worth it. The other options don't make it faster.
        const isHopeless = isTimeout && aids.card === next?.card
        if (!next || isHopeless || controls.signal?.aborted) throw error
        const [failed, other] =
          aids.card === next.card ? [aids, next].map(nameOf) : ['on the graphics card', 'on the processor']
        console.warn(`[captions] whisper failed ${failed}; retrying ${other}`, error)
        controls.onProgress?.(0)
      }
    }
    throw new Error('there is no way left to run whisper')
  }

  return {
    async listen(job, controls = {}) {
      const { aids, segments, cues } = await transcribePatiently(job, controls)
      const tailSec = findUnheardTail(cues, segments)
      const tail = tailSec === undefined ? [] : await hearTail(job, tailSec, aids, controls.signal)
      const lines = dropNoise([...cues, ...tail])
      const loudness = await readLoudness(job.wavFile)
      const timing = { clipEndSec: job.durationSec, hasWordTimes: aids.dtw }
      return { cues: loudness ? followVoice(lines, loudness, timing) : lines, speechSec: speechLength(segments) }
    },
  }
}

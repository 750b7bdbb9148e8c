import { availableParallelism } from 'node:os'
import { dirname, relative } from 'node:path'
import { createInterface } from 'node:readline'
import { nodeCommand } from '../../processes/node-command.ts'
import type { JobControls } from '../tool/run-ffmpeg.ts'
import { closeInput, runProcess } from '../tool/run-process.ts'

export interface Transcription {
  modelPath: string
  /** 16 kHz, one channel. */
  wavFile: string
  /** The transcript is written to this path with ".json" added. */
  outputBase: string
  /** Recognised by the tool when not given. */
  language?: string | undefined
  /** Times each word by the model's attention; the preset depends on the model. */
  dtwPreset?: string | undefined
  /** Leaves out what is not speech. */
  vadModelPath?: string | undefined
  /** Names and words that may come up. */
  prompt?: string | undefined
  /** Leaves the graphics card alone. */
  onProcessor?: boolean
}

/** A stretch of speech: where it is in the recording, and where in what the model was given. */
export interface VadSegment {
  origStartSec: number
  origEndSec: number
  vadStartSec: number
  vadEndSec: number
}

/** The longest line that is good to read. The tool ends lines at spaces alone, which some languages do not write. */
export const MAX_LINE_CHARS = 42
const MIN_TIMEOUT_MS = 300_000
const TIMEOUT_MS_PER_SEC = 20_000
const MAX_THREADS = 4

/**
 * The arguments for a run in the recording's folder, with relative paths: on Windows, the tool can't read a path with a
 * letter such as "é", as many user names have it.
 */
function whisperArgs(options: Transcription): string[] {
  const { modelPath, wavFile, outputBase, language = 'auto', dtwPreset, vadModelPath, prompt } = options
  const from = (path: string) => relative(dirname(wavFile), path)
  const args = [
    '-m',
    from(modelPath),
    '-f',
    from(wavFile),
    '-of',
    from(outputBase),
    '-oj',
    '-ojf',
    '-l',
    language,
    '-t',
    String(threadCount()),
  ]
  args.push('-ml', String(MAX_LINE_CHARS), '--split-on-word', '-pp', '-sns')
  if (options.onProcessor) args.push('-ng')
  if (dtwPreset) args.push('-nfa', '-dtw', dtwPreset)
  if (vadModelPath) args.push('--vad', '-vm', from(vadModelPath))
  if (prompt) args.push('--prompt', prompt, '--carry-initial-prompt')
  return args
}

/** Half of the processors, and never so many that a game would notice. */
const threadCount = () => Math.min(MAX_THREADS, Math.max(1, Math.floor(availableParallelism() / 2)))

function parseWhisperProgress(line: string): number | undefined {
  const percent = /progress = +(\d+)%/.exec(line)?.[1]
  return percent === undefined ? undefined : Math.min(1, Number(percent) / 100)
}

export function parseVadSegment(line: string): VadSegment | undefined {
  const found = /vad_segment_info: orig_start: (\S+), orig_end: (\S+), vad_start: (\S+), vad_end: (\S+)/.exec(line)
  const [origStartSec, origEndSec, vadStartSec, vadEndSec] = (found ?? []).slice(1).map(Number)
  const segment = { origStartSec, origEndSec, vadStartSec, vadEndSec }
  return Object.values(segment).every(Number.isFinite) ? (segment as VadSegment) : undefined
}

/** Whether the tool is the one in `speech-process.windows.ts`, which doesn't know all options. */
export const isOwnTool = (toolPath: string): boolean => toolPath.endsWith('.ts')

/** Writes the transcript of a recording. Gives the stretches of speech, when they were looked for. */
export async function runWhisper(
  toolPath: string,
  transcription: Transcription,
  durationSec: number,
  { signal, onProgress }: JobControls = {},
): Promise<VadSegment[]> {
  const segments: VadSegment[] = []
  const timeoutMs = Math.max(MIN_TIMEOUT_MS, Math.ceil(durationSec) * TIMEOUT_MS_PER_SEC)
  const { command, args } = isOwnTool(toolPath) ? nodeCommand(toolPath) : { command: toolPath, args: [] }
  await runProcess(command, [...args, ...whisperArgs(transcription)], timeoutMs, 'whisper', {
    signal,
    folder: dirname(transcription.wavFile),
    attach: (child) => {
      closeInput(child)
      child.stdout.resume()
      createInterface({ input: child.stderr }).on('line', (line) => {
        const share = parseWhisperProgress(line)
        const segment = parseVadSegment(line)
        if (share !== undefined) onProgress?.(share)
        if (segment) segments.push(segment)
      })
    },
  })
  return segments
}

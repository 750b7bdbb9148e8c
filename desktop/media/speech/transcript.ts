import { z } from 'zod'
import type { CaptionWord, ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import { mayBeginLine } from '../../../shared/captions/line-breaks.ts'
import { MAX_LINE_CHARS, type VadSegment } from './speech-to-text.ts'

/** A piece of a word as the speech tool heard it; all times in seconds. */
interface Token {
  /** One letter for each byte: a token may end in the middle of a character. */
  bytes: string
  startSec?: number | undefined
  endSec?: number | undefined
  /** The time by the model's attention. */
  heardSec?: number | undefined
}

export interface TranscriptLine {
  text: string
  startSec?: number | undefined
  endSec?: number | undefined
  tokens: Token[]
}

/** A word begins this much earlier than the model's attention says. */
const LISTENING_DELAY_SEC = 0.3
const LINE_AFTERGLOW_SEC = 0.5
/** A line that comes again sooner is the model's stutter. */
const REPEAT_WITHIN_SEC = 1
const MAX_SHORT_REPEATS = 2
const SHORT_LINE_WORDS = 3
/** The model listens to stretches of this length, and may lose what comes after one. */
const MODEL_WINDOW_SEC = 30

const maybe = <T>(schema: z.ZodType<T>) => schema.optional().catch(undefined)
const anyList = z.array(z.unknown()).catch([])
const offsets = maybe(z.object({ from: maybe(z.number()), to: maybe(z.number()) }))
const storedToken = z.object({ text: z.string(), offsets, t_dtw: maybe(z.number()) })
const storedLine = z.object({ text: z.string(), offsets, tokens: anyList })

const seconds = (milliseconds?: number) => (milliseconds === undefined ? undefined : milliseconds / 1000)
const decode = (bytes: string) => Buffer.from(bytes, 'latin1').toString('utf8')
const isSpecial = ({ bytes }: Token) => /^\[_.*_?\]$/.test(bytes.trim())
const hasLetters = (text: string) => /[\p{L}\p{N}]/u.test(text)
export const spokenWords = (text: string): string[] => text.split(/\s+/).filter((word) => word !== '')

function readToken(value: unknown): Token[] {
  const { data } = storedToken.safeParse(value)
  if (!data) return []
  const { text: bytes, offsets: times, t_dtw: heard = -1 } = data
  return [
    {
      bytes,
      startSec: seconds(times?.from),
      endSec: seconds(times?.to),
      heardSec: heard >= 0 ? heard / 100 : undefined,
    },
  ]
}

/** Reads what the speech tool has written; what is damaged in it is left out. Throws when it is no transcript. */
export function readTranscript(file: Buffer): TranscriptLine[] {
  const { transcription } = z.object({ transcription: anyList }).parse(JSON.parse(file.toString('latin1')))
  return transcription.flatMap((value) => {
    const { data } = storedLine.safeParse(value)
    if (!data) return []
    const { text, offsets: times, tokens } = data
    return [
      {
        text: decode(text).trim(),
        startSec: seconds(times?.from),
        endSec: seconds(times?.to),
        tokens: tokens.flatMap(readToken),
      },
    ]
  })
}

export const holdsTimedWords = (lines: readonly TranscriptLine[]): boolean =>
  lines.some(({ tokens }) => tokens.some((token) => !isSpecial(token) && token.startSec !== undefined))

/** Converts the model's times into times of the recording: the model only got the parts with speech. */
function toRecording(segments: readonly VadSegment[]) {
  return (sec: number) => {
    let before = segments[0]
    if (!before || sec <= before.vadStartSec) return before?.origStartSec ?? sec
    for (const segment of segments) {
      if (sec < segment.vadStartSec) {
        const isNearer = sec <= (before.vadEndSec + segment.vadStartSec) / 2
        return isNearer ? before.origEndSec : segment.origStartSec
      }
      if (sec <= segment.vadEndSec) {
        const length = segment.vadEndSec - segment.vadStartSec
        const share = length > 0 ? (sec - segment.vadStartSec) / length : 0
        return segment.origStartSec + share * (segment.origEndSec - segment.origStartSec)
      }
      before = segment
    }
    return before.origEndSec
  }
}

/** Gives a transcript of the speech alone the times of the whole recording. */
export function remapToRecording(
  lines: readonly TranscriptLine[],
  segments: readonly VadSegment[],
): readonly TranscriptLine[] {
  if (segments.length === 0) return lines
  const map = toRecording(segments)
  const mapped = (sec?: number) => (sec === undefined ? undefined : map(sec))
  return lines.map((line) => {
    const tokens = line.tokens.map((token) => ({
      ...token,
      startSec: mapped(token.startSec),
      endSec: mapped(token.endSec),
      heardSec: mapped(token.heardSec),
    }))
    const spoken = tokens.filter((token) => !isSpecial(token))
    const startSec = Math.min(...spoken.map((token) => token.startSec ?? Infinity))
    const endSec = Math.max(...spoken.map((token) => token.endSec ?? -Infinity))
    return endSec > startSec ? { ...line, tokens, startSec, endSec } : { ...line, tokens }
  })
}

const textOf = (tokens: readonly Token[]) => decode(tokens.map(({ bytes }) => bytes).join('')).trim()
const isWhole = (text: string) => !text.includes('\uFFFD')

/** Splits lines that the tool could not end in time into equal ones. */
export const splitLongLines = (lines: readonly TranscriptLine[]): TranscriptLine[] =>
  lines.flatMap((line) => {
    const tokens = line.tokens.filter((token) => !isSpecial(token))
    const isTimed = tokens.every(({ startSec, endSec }) => startSec !== undefined && endSec !== undefined)
    if (line.text.length <= MAX_LINE_CHARS || !isTimed) return [line]
    const length = line.text.length / Math.ceil(line.text.length / MAX_LINE_CHARS)
    const pieces: Token[][] = []
    for (const token of tokens) {
      const piece = pieces.at(-1) ?? []
      const text = textOf(piece)
      const isFull = text.length >= length && isWhole(text) && mayBeginLine(decode(token.bytes).trimStart())
      if (isFull || pieces.length === 0) pieces.push([token])
      else piece.push(token)
    }
    return pieces.map((piece) => ({
      text: textOf(piece),
      startSec: piece[0]?.startSec,
      endSec: piece.at(-1)?.endSec,
      tokens: piece,
    }))
  })

interface HeardWord {
  bytes: string
  startSec: number
  endSec: number
  firstHeardSec?: number | undefined
  lastHeardSec?: number | undefined
}

function joinTokens(tokens: readonly Token[]): HeardWord[] {
  const words: HeardWord[] = []
  for (const token of tokens) {
    const { bytes, startSec, endSec, heardSec } = token
    if (bytes.trim() === '' || isSpecial(token)) continue
    const word = words.at(-1)
    if (!word || /^[ \t\r\n]/.test(bytes)) {
      if (startSec !== undefined && endSec !== undefined)
        words.push({ bytes, startSec, endSec, firstHeardSec: heardSec, lastHeardSec: heardSec })
      continue
    }
    word.bytes += bytes
    word.endSec = endSec ?? word.endSec
    if (heardSec === undefined || !hasLetters(decode(bytes))) continue
    word.firstHeardSec ??= heardSec
    word.lastHeardSec = heardSec
  }
  return words
}

/** Turns a transcript into captions in order, with the time of each word. */
export function cuesOfTranscript(lines: readonly TranscriptLine[]): ManifestCaption[] {
  let spokenUntilSec = 0
  const timeWord = ({ bytes, startSec, endSec, firstHeardSec, lastHeardSec }: HeardWord): CaptionWord => {
    const text = decode(bytes).trim()
    if (firstHeardSec === undefined || lastHeardSec === undefined) {
      spokenUntilSec = endSec
      return { startSec, endSec, text }
    }
    const start = Math.max(spokenUntilSec, firstHeardSec - LISTENING_DELAY_SEC)
    spokenUntilSec = Math.max(start, lastHeardSec)
    return { startSec: start, endSec: spokenUntilSec, text }
  }

  const cues = lines.flatMap(
    ({ text, startSec, endSec, tokens }): { cue: ManifestCaption; speechEndSec?: number }[] => {
      if (startSec === undefined || endSec === undefined || endSec <= startSec || text === '') return []
      const heard = joinTokens(tokens)
      const words = heard.map(timeWord).filter((word) => word.text !== '')
      const [first, last] = [words[0], words.at(-1)]
      if (!first || !last) return [{ cue: { startSec, endSec, text } }]
      if (heard.some(({ firstHeardSec }) => firstHeardSec === undefined))
        return [{ cue: { startSec, endSec, text, words } }]
      const cue = { startSec: first.startSec, endSec: last.endSec + LINE_AFTERGLOW_SEC, text, words }
      return [{ cue, speechEndSec: last.endSec }]
    },
  )
  const sorted = cues.toSorted((a, b) => a.cue.startSec - b.cue.startSec || a.cue.endSec - b.cue.endSec)
  return sorted.map(({ cue, speechEndSec }, index) => {
    const nextSec = sorted[index + 1]?.cue.startSec ?? Infinity
    if (speechEndSec === undefined || cue.endSec <= nextSec) return cue
    return { ...cue, endSec: Math.max(speechEndSec, nextSec) }
  })
}

const spokenForm = (text: string) => spokenWords(text.toLowerCase().replaceAll(/[^\p{L}\p{N}\s]/gu, '')).join(' ')

/** Leaves out described sounds, such as "[music]", and what the model says over and over. */
export function dropNoise(cues: readonly ManifestCaption[]): ManifestCaption[] {
  let last = { spoken: '', endSec: -Infinity, repeats: 0 }
  return cues.filter(({ text, startSec, endSec }) => {
    if (!hasLetters(text.replaceAll(/\[[^\]]*\]|\([^)]*\)|\*[^*]*\*/g, ''))) return false
    const spoken = spokenForm(text)
    const isRepeat = spoken === last.spoken && startSec - last.endSec < REPEAT_WITHIN_SEC
    last = { spoken, endSec, repeats: isRepeat ? last.repeats + 1 : 1 }
    return !isRepeat || (last.repeats <= MAX_SHORT_REPEATS && spokenWords(spoken).length < SHORT_LINE_WORDS)
  })
}

/** Where the speech begins that a long transcript has left out at its end, if there is any. */
export function findUnheardTail(cues: readonly ManifestCaption[], segments: readonly VadSegment[]): number | undefined {
  if ((segments.at(-1)?.vadEndSec ?? 0) <= MODEL_WINDOW_SEC) return undefined
  const heardUntilSec = Math.max(0, ...cues.map(({ endSec }) => endSec))
  const unheardSec = segments.reduce(
    (sum, { origStartSec, origEndSec }) => sum + Math.max(0, origEndSec - Math.max(origStartSec, heardUntilSec)),
    0,
  )
  return unheardSec >= 1 ? heardUntilSec : undefined
}

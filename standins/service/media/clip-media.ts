import { videoSize } from '../../../desktop/media/tool/probe-streams.ts'
import type { FairTurns, MediaTurns } from './fair-turns.ts'
import type { Files } from './files.ts'
import type { MediaTool } from './media-tool.ts'
import { MAX_CLIP_BYTES } from './uploads.ts'

const STRIP_PICTURES = 12
/** Of processor time, for one picture of a film, and for several. */
const [POSTER_SECONDS, STRIP_SECONDS] = [60, 300]
/** 640 pixels wide, and never much higher than a phone's screen: a film of 64 × 6400 would get a huge preview. */
const POSTER_SIZE = 'scale=640:1440:force_original_aspect_ratio=decrease'

/** Longer films have enough frames for a filmstrip that can be read without those before them. */
const SHORT_FILM_SECONDS = 120

/** A minute in HD, or 15 seconds in 4K. Parts with more to encode have a queue of their own. */
const SHORT_CUT_PIXEL_SECONDS = 60 * 1920 * 1080
/**
 * How much processor time a part may take: a little to find its beginning, and this much for each of its seconds. A slow
 * computer needs half of it for 4K with 60 frames a second.
 */
const [SEEK_SECONDS, SECONDS_PER_SECOND] = [60, 10]

/** The codec needs even sizes, but recordings of a window may have any. */
const EVEN_SIZE = 'crop=trunc(iw/2)*2:trunc(ih/2)*2'
const CUT_ENCODING = `-vf ${EVEN_SIZE} -c:v libx264 -preset veryfast -crf 23 -c:a aac -movflags +faststart`.split(' ')

export type ClipMedia = ReturnType<typeof createClipMedia>

interface ClipMediaOptions {
  files: Files
  tool: MediaTool
  turns: MediaTurns
  /** Resolves when a file that is made on demand exists. */
  whenMade: (file: string) => Promise<void>
}

interface Making {
  args: readonly string[]
  /** Arguments about the source. */
  before?: readonly string[]
  line: FairTurns
  seconds: number
  bytes?: number
  signal?: AbortSignal
}

/**
 * Makes other files from a clip. Each function returns the new file's name. The work counts as that of the player who
 * has asked for it, whoever the clip is from.
 */
export function createClipMedia({ files, tool, turns, whenMade }: ClipMediaOptions) {
  async function make(
    playerId: string,
    source: string,
    ending: string,
    { args, before = [], line, ...limits }: Making,
  ) {
    const name = source.startsWith('films/') ? `uploads/${source}` : source
    const file = name.replace(/\.\w+$/, ending)
    await whenMade(source)
    await files.make(file, (work) =>
      line.take(playerId, () => tool.run([...before, '-i', files.pathOf(source), ...args, work], limits)),
    )
    return file
  }

  return {
    poster: (playerId: string, source: string, second = 0) =>
      make(playerId, source, `-${Math.round(second * 1000)}.jpg`, {
        before: ['-ss', String(second)],
        args: ['-frames:v', '1', '-vf', POSTER_SIZE],
        line: turns.films,
        seconds: POSTER_SECONDS,
      }),
    /** A picture with several frames side by side, spread evenly over the clip. */
    filmstrip(playerId: string, source: string, seconds: number) {
      const steps = `fps=${STRIP_PICTURES / Math.max(seconds, 0.5)}:eof_action=pass,scale=160:90,tile=${STRIP_PICTURES}x1`
      return make(playerId, source, '-strip.jpg', {
        before: seconds > SHORT_FILM_SECONDS ? ['-skip_frame', 'nokey'] : [],
        args: ['-frames:v', '1', '-vf', steps],
        line: turns.cuts,
        seconds: STRIP_SECONDS,
      })
    },
    /**
     * Gives `read` the sound as 16-bit samples of one channel. They are never stored, because a small file can contain
     * more of them than the disk can hold.
     */
    readSamples: (
      source: string,
      { playerId, rate, mostSeconds }: { playerId: string; rate: number; mostSeconds: number },
      read: (samples: AsyncIterable<Buffer>) => Promise<void>,
    ) => {
      const output = ['-t', String(mostSeconds), '-ac', '1', '-ar', String(rate), '-f', 's16le', '-']
      return turns.long.take(playerId, () => tool.run(['-i', files.pathOf(source), ...output], { read }))
    },
    async cut(playerId: string, source: string, start: number, end: number, signal: AbortSignal) {
      await whenMade(source)
      const probe = await turns.cuts.take(playerId, () => tool.probe(files.pathOf(source)))
      const { width, height } = (probe && videoSize(probe)) ?? { width: 0, height: 0 }
      const seconds = end - start
      return make(playerId, source, `-cut-${Math.round(start * 1000)}-${Math.round(end * 1000)}.mp4`, {
        before: ['-ss', String(start)],
        args: ['-t', String(seconds), ...CUT_ENCODING],
        line: seconds * width * height > SHORT_CUT_PIXEL_SECONDS ? turns.long : turns.cuts,
        seconds: SEEK_SECONDS + Math.ceil(seconds * SECONDS_PER_SECOND),
        bytes: MAX_CLIP_BYTES,
        signal,
      })
    },
  }
}

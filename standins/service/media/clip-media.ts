import { dirname } from 'node:path'
import { makeFolder } from '../data/table.ts'
import type { FairTurns, MediaTurns } from './fair-turns.ts'
import type { Files } from './files.ts'
import type { MediaTool } from './media-tool.ts'

const STRIP_PICTURES = 12
const POSTER_SECONDS = 60
/** 640 pixels wide, and never much higher than a phone's screen: a film of 64 × 6400 would get a huge preview. */
const POSTER_SIZE = 'scale=640:1440:force_original_aspect_ratio=decrease'

export type ClipMedia = ReturnType<typeof createClipMedia>

interface ClipMediaOptions {
  files: Files
  tool: MediaTool
  turns: MediaTurns
  /** Resolves when a file that is made on demand exists. */
  whenMade: (file: string) => Promise<void>
}

const ownerOf = (file: string) => /^uploads\/([^/]+)/.exec(file)?.[1] ?? file

/** Makes other files from a clip. Each function returns the new file's name. */
export function createClipMedia({ files, tool, turns, whenMade }: ClipMediaOptions) {
  async function make(
    source: string,
    ending: string,
    args: readonly string[],
    {
      before = [],
      line = turns.long,
      ...limits
    }: { before?: readonly string[]; line?: FairTurns; seconds?: number } = {},
  ) {
    const name = source.startsWith('films/') ? `uploads/${source}` : source
    const file = name.replace(/\.\w+$/, ending)
    makeFolder(dirname(files.pathOf(file)))
    await whenMade(source)
    await line.take(ownerOf(source), () =>
      tool.run([...before, '-i', files.pathOf(source), ...args, files.pathOf(file)], limits),
    )
    return file
  }

  return {
    poster: (source: string, second = 0) =>
      make(source, `-${Math.round(second * 1000)}.jpg`, ['-frames:v', '1', '-vf', POSTER_SIZE], {
        before: ['-ss', String(second)],
        line: turns.films,
        seconds: POSTER_SECONDS,
      }),
    /** A picture with several frames side by side, spread evenly over the clip. */
    filmstrip: (source: string, seconds: number) =>
      make(source, '-strip.jpg', [
        '-frames:v',
        '1',
        '-vf',
        `fps=${STRIP_PICTURES / Math.max(seconds, 0.5)},scale=160:90,tile=${STRIP_PICTURES}x1`,
      ]),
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
    cut: (source: string, start: number, end: number) =>
      make(
        source,
        `-cut-${Math.round(start * 1000)}-${Math.round(end * 1000)}.mp4`,
        [
          '-t',
          String(end - start),
          '-c:v',
          'libx264',
          '-preset',
          'veryfast',
          '-crf',
          '23',
          '-c:a',
          'aac',
          '-movflags',
          '+faststart',
        ],
        { before: ['-ss', String(start)] },
      ),
  }
}

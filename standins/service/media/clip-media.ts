import { dirname } from 'node:path'
import { makeFolder } from '../data/table.ts'
import type { FairTurns } from './fair-turns.ts'
import type { Files } from './files.ts'
import type { MediaTool } from './media-tool.ts'

const STRIP_PICTURES = 12
const POSTER_SECONDS = 60

export type ClipMedia = ReturnType<typeof createClipMedia>

interface ClipMediaOptions {
  files: Files
  tool: MediaTool
  turns: FairTurns
  /** Resolves when a file that is made on demand exists. */
  whenMade: (file: string) => Promise<void>
}

/** Makes other files from a clip. Each function returns the new file's name. */
export function createClipMedia({ files, tool, turns, whenMade }: ClipMediaOptions) {
  const inTurn = async (source: string, work: () => Promise<void>) => {
    await whenMade(source)
    await turns.take(/^uploads\/([^/]+)/.exec(source)?.[1] ?? source, work)
  }

  async function make(
    source: string,
    ending: string,
    args: readonly string[],
    { before = [], ...limits }: { before?: readonly string[]; seconds?: number } = {},
  ) {
    const name = source.startsWith('films/') ? `uploads/${source}` : source
    const file = name.replace(/\.\w+$/, ending)
    makeFolder(dirname(files.pathOf(file)))
    await inTurn(source, () => tool.run([...before, '-i', files.pathOf(source), ...args, files.pathOf(file)], limits))
    return file
  }

  return {
    poster: (source: string, second = 0) =>
      make(source, `-${Math.round(second * 1000)}.jpg`, ['-frames:v', '1', '-vf', 'scale=640:-2'], {
        before: ['-ss', String(second)],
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
      { rate, mostSeconds }: { rate: number; mostSeconds: number },
      read: (samples: AsyncIterable<Buffer>) => Promise<void>,
    ) => {
      const output = ['-t', String(mostSeconds), '-ac', '1', '-ar', String(rate), '-f', 's16le', '-']
      return inTurn(source, () => tool.run(['-i', files.pathOf(source), ...output], { read }))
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

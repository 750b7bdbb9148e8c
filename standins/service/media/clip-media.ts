import { dirname } from 'node:path'
import { FILM_FORMATS } from '../../../shared/content-types.ts'
import { makeFolder } from '../data/table.ts'
import type { FairTurns } from './fair-turns.ts'
import type { Files } from './files.ts'
import type { MediaTool } from './media-tool.ts'

const STRIP_PICTURES = 12
/**
 * Limits the processor time. A small file made for an attack can contain hours of huge frames; ordinary clips need far
 * less.
 */
const mostSeconds = (seconds: number) => ['-timelimit', String(seconds)]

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
  async function make(source: string, ending: string, args: readonly string[], before: readonly string[] = []) {
    const name = source.startsWith('films/') ? `uploads/${source}` : source
    const file = name.replace(/\.\w+$/, ending)
    makeFolder(dirname(files.pathOf(file)))
    await whenMade(source)
    // Only real video formats are allowed: a playlist could include other players' files.
    const plain = ['-format_whitelist', FILM_FORMATS.join(',')]
    const owner = /^uploads\/([^/]+)/.exec(source)?.[1] ?? source
    await turns.take(owner, () =>
      tool.run([...mostSeconds(3600), ...before, ...plain, '-i', files.pathOf(source), ...args, files.pathOf(file)]),
    )
    return file
  }

  return {
    poster: (source: string, second = 0) =>
      make(
        source,
        `-${Math.round(second * 1000)}.jpg`,
        ['-frames:v', '1', '-vf', 'scale=640:-2'],
        [...mostSeconds(60), '-ss', String(second)],
      ),
    /** A picture with several frames side by side, spread evenly over the clip. */
    filmstrip: (source: string, seconds: number) =>
      make(source, '-strip.jpg', [
        '-frames:v',
        '1',
        '-vf',
        `fps=${STRIP_PICTURES / Math.max(seconds, 0.5)},scale=160:90,tile=${STRIP_PICTURES}x1`,
      ]),
    /** The clip's sound as 16-bit samples of one channel. */
    samples: (source: string, rate: number) => make(source, '.pcm', ['-ac', '1', '-ar', String(rate), '-f', 's16le']),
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
        ['-ss', String(start)],
      ),
  }
}

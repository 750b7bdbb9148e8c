import { existsSync } from 'node:fs'
import { dirname, join, parse } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { moveFile } from '../../../desktop/files/move-file.ts'
import { makeFolder } from '../data/table.ts'
import type { MediaTool } from './media-tool.ts'
import { pictureOfFilm, sampleFilms, sizeOfFilm } from './sample-films.ts'

export interface Films {
  /** Makes all missing sample videos, one after another. */
  makeAll(): Promise<void>
  /** Resolves when this sample video or its preview picture exists, and at once for any other file. */
  whenMade(file: string): Promise<void>
}

interface FilmsOptions {
  /** The path of a file on disk. */
  pathOf: (file: string) => string
  tool: MediaTool
  onMade: () => Promise<void>
}

const FRAMES_A_SECOND = 30
/** Until then, only films that somebody waits for are made. The others would slow the first page down. */
const FIRST_PAGE_MS = 10_000

/**
 * Makes short videos for the sample clips: a slow movement over a picture, with a quiet hum. They are made once, at the
 * first start.
 */
export function createFilms({ pathOf, tool, onMade }: FilmsOptions): Films {
  const jobs = new Map<string, Promise<void>>()

  function make(file: string) {
    const running = jobs.get(file)
    if (running) return running
    const job = makeFile(file)
    jobs.set(file, job)
    job.catch(() => jobs.delete(file))
    return job
  }

  async function makeFile(file: string) {
    const path = pathOf(file)
    if (existsSync(path)) return
    makeFolder(dirname(path))
    const { name, ext, base } = parse(file)
    const work = join(dirname(path), `.${base}`)
    const picture = pathOf(`pictures/${pictureOfFilm(name)}.webp`)
    // The preview picture is needed first, and doesn't wait for the video.
    const options = ext === '.jpg' ? ['-vf', movement(name), '-frames:v', '1'] : filmOptions(name)
    await tool.run(['-i', picture, ...options, work])
    await moveFile(work, path)
    await onMade()
  }

  return {
    async makeAll() {
      await delay(FIRST_PAGE_MS, undefined, { signal: tool.stopping, ref: false })
      for (const name of Object.keys(sampleFilms)) await make(`films/${name}.mp4`)
    },
    async whenMade(file) {
      const name = /^films\/([\w-]+)\.(?:mp4|jpg)$/.exec(file)?.[1]
      if (name && name in sampleFilms) await make(file)
    },
  }
}

const words = (text: string) => text.split(' ')
const lengthOf = (name: string) => sampleFilms[name] ?? 6
const placeOf = (name: string) => Object.keys(sampleFilms).indexOf(name)

function movement(name: string) {
  const frames = lengthOf(name) * FRAMES_A_SECOND
  const progress = `on/${frames}`
  const moves = [
    `z='1.05+0.25*${progress}':x='(iw-iw/zoom)/2':y='(ih-ih/zoom)/2'`,
    `z='1.3-0.22*${progress}':x='(iw-iw/zoom)*0.6':y='(ih-ih/zoom)/2'`,
    `z=1.25:x='(iw-iw/zoom)*${progress}':y='(ih-ih/zoom)*0.4'`,
  ]
  const { width, height } = sizeOfFilm(name)
  // The movement is calculated on a larger picture. On the small one, it would jump from pixel to pixel.
  const large = `${width * 2}:${height * 2}`
  return `scale=${large}:force_original_aspect_ratio=increase,crop=${large},zoompan=${moves[placeOf(name) % moves.length]}:d=${frames}:s=${width}x${height}:fps=${FRAMES_A_SECOND},format=yuv420p`
}

function filmOptions(name: string): string[] {
  const [seconds, place] = [lengthOf(name), placeOf(name)]
  const note = 82.4 * 2 ** (((place * 5) % 12) / 12)
  const beat = `(0.55+0.45*sin(2*PI*${1 + (place % 3) * 0.5}*t))`
  const sound = `0.12*${beat}*(sin(2*PI*${note}*t)+0.5*sin(2*PI*${note * 1.5}*t)+0.3*sin(2*PI*${note * 2}*t))`
  return [
    ...words(`-f lavfi -t ${seconds} -i aevalsrc='${sound}':s=48000`),
    ...words(`-vf ${movement(name)} -af afade=in:d=0.4,afade=out:st=${seconds - 0.6}:d=0.6`),
    ...words(`-c:v libx264 -preset veryfast -crf 27 -g ${FRAMES_A_SECOND} -threads 2`),
    ...words(`-c:a aac -b:a 64k -t ${seconds} -movflags +faststart`),
  ]
}

import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { moveFile } from '../../../desktop/files/move-file.ts'
import { makeFolder } from '../data/table.ts'
import type { MediaTool } from './media-tool.ts'
import { pictureOfFilm, posterOfFilm, sampleFilms, sizeOfFilm } from './sample-films.ts'

export interface Films {
  /** Makes all missing sample videos, one after another. */
  makeAll(): Promise<void>
  /** Resolves when this sample video exists, and at once for any other file. */
  whenMade(file: string): Promise<void>
}

interface FilmsOptions {
  /** The path of a file on disk. */
  pathOf: (file: string) => string
  tool: MediaTool
  onMade: () => Promise<void>
}

const FRAMES_A_SECOND = 30

/**
 * Makes short videos for the sample clips: a slow movement over a picture, with a quiet hum. They are made once, at the
 * first start.
 */
export function createFilms({ pathOf, tool, onMade }: FilmsOptions): Films {
  const jobs = new Map<string, Promise<void>>()

  function make(name: string) {
    const running = jobs.get(name)
    if (running) return running
    const job = makeFilm(name)
    jobs.set(name, job)
    job.catch(() => jobs.delete(name))
    return job
  }

  async function makeFilm(name: string) {
    const file = `films/${name}.mp4`
    const path = pathOf(file)
    if (existsSync(path)) return
    makeFolder(dirname(path))
    const work = join(dirname(path), `.${name}.mp4`)
    await tool.run([...filmInputs(name, pathOf(`pictures/${pictureOfFilm(name)}.webp`)), work])
    const poster = posterOfFilm(name)
    if (poster.startsWith('films/')) await tool.run(['-i', work, '-frames:v', '1', pathOf(poster)])
    await moveFile(work, path)
    await onMade()
  }

  return {
    async makeAll() {
      for (const name of Object.keys(sampleFilms)) await make(name)
    },
    async whenMade(file) {
      const name = /^films\/([\w-]+)\.(?:mp4|jpg)$/.exec(file)?.[1]
      if (name && name in sampleFilms) await make(name)
    },
  }
}

const words = (text: string) => text.split(' ')

function filmInputs(name: string, picture: string): string[] {
  const seconds = sampleFilms[name] ?? 6
  const index = Object.keys(sampleFilms).indexOf(name)
  const progress = `on/${seconds * FRAMES_A_SECOND}`
  const moves = [
    `z='1.05+0.25*${progress}':x='(iw-iw/zoom)/2':y='(ih-ih/zoom)/2'`,
    `z='1.3-0.22*${progress}':x='(iw-iw/zoom)*0.6':y='(ih-ih/zoom)/2'`,
    `z=1.25:x='(iw-iw/zoom)*${progress}':y='(ih-ih/zoom)*0.4'`,
  ]
  const { width, height } = sizeOfFilm(name)
  // The movement is calculated on a larger picture. On the small one, it would jump from pixel to pixel.
  const large = `${width * 3}:${height * 3}`
  const picturePart = `scale=${large}:force_original_aspect_ratio=increase,crop=${large},zoompan=${moves[index % moves.length]}:d=${seconds * FRAMES_A_SECOND}:s=${width}x${height}:fps=${FRAMES_A_SECOND}`
  const note = 82.4 * 2 ** (((index * 5) % 12) / 12)
  const beat = `(0.55+0.45*sin(2*PI*${1 + (index % 3) * 0.5}*t))`
  const sound = `0.12*${beat}*(sin(2*PI*${note}*t)+0.5*sin(2*PI*${note * 1.5}*t)+0.3*sin(2*PI*${note * 2}*t))`
  return [
    '-i',
    picture,
    ...words(`-f lavfi -t ${seconds} -i aevalsrc='${sound}':s=48000`),
    ...words(`-vf ${picturePart},format=yuv420p -af afade=in:d=0.4,afade=out:st=${seconds - 0.6}:d=0.6`),
    ...words(`-c:v libx264 -preset veryfast -crf 27 -g ${FRAMES_A_SECOND} -threads 2`),
    ...words(`-c:a aac -b:a 64k -t ${seconds} -movflags +faststart`),
  ]
}

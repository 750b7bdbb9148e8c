/*
 * Measures how long the library takes to scan, list and delete many clips, and how a trim compares
 * with a bare ffmpeg run. Each half works on a player of its own, which is removed even when a
 * step throws. The halves run one after the other, so neither slows the other's timings.
 */
import { execFile } from 'node:child_process'
import { readdirSync, rmSync, writeFileSync } from 'node:fs'
import { promisify } from 'node:util'
import { argList } from '../media/tool/arg-list.ts'
import { lowerPriority } from '../processes/start-process.ts'
import { createPlayer, ffmpeg, makeClip, makeManyClips } from './test/library-fixture.ts'

const CLIPS = 10_000
const DELETED = 480
const ROUNDS = 5

export interface LibraryFigures {
  /** The list of 10,000 clips, as the client asks for it. */
  listMs: number
  /** Deleting 480 of them. */
  deleteMs: number
  /** Reading 10,000 files for the first time, and again when nothing has changed. */
  firstScanMs: number
  nextScanMs: number
  /** A trim of 8 s, beside the same encode run by hand. */
  trimMs: number
  ffmpegAloneMs: number
}

async function time(task: () => unknown): Promise<number> {
  const start = performance.now()
  await task()
  return performance.now() - start
}

/**
 * Sorts a copy; of five values it takes index 2, the third smallest, so one slow round doesn't
 * count. NaN when empty.
 */
const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN

async function benchList() {
  const player = createPlayer()
  try {
    await makeManyClips(player.folders.clips, CLIPS)
    const names = readdirSync(player.folders.clips)
    const clips = Object.fromEntries(names.map((name) => [name, { title: `The title of ${name}`, game: 'Halo' }]))
    // Written before the library opens, so that the scans meet a full index with a title for each
    // file.
    writeFileSync(player.at('userData', 'kestova-clip-index.json'), JSON.stringify({ version: 1, clips }))

    const library = player.open()
    const firstScanMs = await time(library.scan)
    const nextScanMs = await time(library.scan)
    const rounds: number[] = []
    for (let round = 0; round < ROUNDS; round += 1) rounds.push(await time(library.getClips))
    const listed = library.getClips()
    const chosen = listed.slice(0, DELETED)
    // The deletions start together: the figure is the time until the last one ends, not their sum.
    const deleteMs = await time(() => Promise.all(chosen.map(({ id }) => library.deleteClip(id))))
    await library.stop()
    // A scan that missed files would give figures that look too fast.
    if (listed.length !== CLIPS) throw new Error(`${listed.length} of ${CLIPS} clips are listed`)
    return { firstScanMs, nextScanMs, listMs: median(rounds), deleteMs }
  } finally {
    player.remove()
  }
}

/** Lets others go first as a trim does: beside it on a busy machine, it is slowed down as much. */
async function encodeAlone(args: readonly string[]) {
  // The promise carries the child process, whose priority can thus be lowered while it still
  // encodes.
  const encoding = promisify(execFile)(ffmpeg, args)
  lowerPriority(encoding.child)
  await encoding
}

async function benchTrim() {
  const player = createPlayer()
  try {
    const path = await makeClip(player.clip('kestova-clip-1700000000000.mp4'), { seconds: 10, size: '1280x720' })
    const library = player.open()
    await library.scan()
    const id = library.getClips()[0]?.id ?? ''
    const output = player.at('alone.mp4')
    // The times stand before -i and so count in the source: 1 to 9 gives 8 s, the same stretch as
    // the trim below.
    const args = argList`-v error -y -ss 1 -to 9 -i ${path} -map 0:v:0 -map 0:a? -c:v libx264 -preset veryfast -crf 20
      -g 60 -pix_fmt yuv420p -c:a aac -b:a 192k -movflags +faststart ${output}`
    const trims: number[] = []
    const alone: number[] = []
    for (let round = 0; round < ROUNDS; round += 1) {
      alone.push(await time(() => encodeAlone(args)))
      rmSync(output)
      trims.push(await time(() => library.trimClip(id, 1, 9)))
      // Brings back the full 10 s, untimed; otherwise the next round would trim a clip that is
      // already cut.
      await library.revertClip(id)
    }
    await library.stop()
    return { trimMs: median(trims), ffmpegAloneMs: median(alone) }
  } finally {
    player.remove()
  }
}

export const benchLibrary = async (): Promise<LibraryFigures> => ({ ...(await benchList()), ...(await benchTrim()) })

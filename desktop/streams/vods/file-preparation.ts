/*
 * Brings the files of a recording into a state in which they can be played and cut. Each file in
 * need of work goes through `readySegment`, and its result replaces the old entry in the index
 * before the source file is deleted. Once all files are done, their times are corrected and a
 * poster is made from the first file that exists. The index is read again between the steps,
 * because the record may change while a file is being worked on.
 */
import { existsSync } from 'node:fs'
import { mkdir, rm, unlink } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { VodSettings } from '../../../shared/bridge/vod.ts'
import { defined } from '../../../shared/defined.ts'
import { messageOf } from '../../../shared/message-of.ts'
import type { VodSegment } from '../../../shared/records/vod.ts'
import { inOrder } from '../../../shared/vod-timeline.ts'
import { whileLocked } from '../../files/move-file.ts'
import { writePoster } from '../../media/clips/clip-jobs.ts'
import type { RecordingImport } from './recording-import.ts'
import { readySegment } from './ready-segment.ts'
import { withTrueTimes } from './recorded-times.ts'
import { posterPathOf, type VodIndex } from './vod-index.ts'

/** Gets the files of a recording ready to be played and cut. */
export interface FilePreparation {
  needsWork(segment: VodSegment): boolean
  /** Measures and converts each file that needs it, and makes a poster. */
  makeReady(id: string, ffmpegPath: string, signal: AbortSignal): Promise<void>
  /** Deletes the files that a recording was converted from, where another program held them until now. */
  deleteSources(id: string): Promise<void>
}

export function createFilePreparation({
  index,
  settings,
  update,
  userData,
}: {
  index: Pick<VodIndex, 'get'>
  settings: () => VodSettings
  update: RecordingImport['update']
  userData: string
}): FilePreparation {
  // A file needs work while it is unmeasured, while its source still waits to be deleted, or while
  // it is not mp4 although conversion is switched on. A measured mkv is left alone when conversion
  // is off.
  const needsWork = ({ durationSec, container, originalPath }: VodSegment) =>
    durationSec === undefined || originalPath !== undefined || (settings().convertMkvOnImport && container !== 'mp4')

  async function deleteSource(id: string, { path, originalPath }: VodSegment) {
    if (originalPath === undefined) return
    try {
      // A source that is already gone counts as deleted, so its path is cleared below.
      if (existsSync(originalPath)) await whileLocked(() => unlink(originalPath))
    } catch (error) {
      console.warn(`[vod] could not delete ${originalPath}: ${messageOf(error)}`)
      // `originalPath` stays on the segment, so `deleteSources` can try again later.
      return
    }
    await update(id, ({ segments }) => ({
      segments: segments.map((each) => (each.path === path ? defined({ ...each, originalPath: undefined }) : each)),
    }))
  }

  async function readySegments(id: string, ffmpeg: string, signal: AbortSignal) {
    const all = index.get(id)?.segments.map(({ path }) => path) ?? []
    // Missing files are skipped, unless all are missing: then their drive may not be there.
    const done = new Set(all.some(existsSync) ? all.filter((path) => !existsSync(path)) : [])
    for (const path of done) console.warn(`[vod] ${path} is missing; ${id} goes on without it`)
    // Looks in the current record each time, so files added meanwhile are taken too. `done` makes
    // the loop end: a file whose source could not be deleted still needs work and would otherwise
    // be picked for ever.
    const next = () => index.get(id)?.segments.find((segment) => needsWork(segment) && !done.has(segment.path))
    for (let segment = next(); segment; segment = next()) {
      const { path } = segment
      const ready = await readySegment(segment, { ffmpegPath: ffmpeg, converts: settings().convertMkvOnImport, signal })
      // A conversion may change the path, so both the old and the new one are marked.
      done.add(path).add(ready.path)
      const kept = await update(id, ({ segments }) => ({
        segments: inOrder(segments.map((each) => (each.path === path ? ready : each))),
      }))
      // The source goes only after the index has taken the new file.
      if (kept) await deleteSource(id, ready)
      else if (ready.path !== path) await rm(ready.path, { force: true }) // it would be left behind
    }
  }

  async function addPoster(id: string, ffmpeg: string, signal: AbortSignal) {
    const vod = index.get(id)
    const first = vod?.segments.find(({ path }) => existsSync(path))
    // Without a known length, or with a poster already there, nothing is made.
    if (!first?.durationSec || vod?.posterPath) return
    const posterPath = posterPathOf(userData, id)
    try {
      await mkdir(dirname(posterPath), { recursive: true })
      await writePoster(ffmpeg, { input: first.path, output: posterPath, durationSec: first.durationSec }, { signal })
      await update(id, { posterPath })
    } catch (error) {
      // A recording is usable without a poster, so a failure here does not stop the preparation.
      console.warn(`[vod] poster failed for ${id}: ${messageOf(error)}`)
    }
  }

  return {
    needsWork,
    async deleteSources(id) {
      // A source is deleted only where the converted file is really there; otherwise it might be
      // the only copy left.
      for (const segment of index.get(id)?.segments ?? []) if (existsSync(segment.path)) await deleteSource(id, segment)
    },
    async makeReady(id, ffmpegPath, signal) {
      // Comes first because the poster needs the length that is measured here.
      await readySegments(id, ffmpegPath, signal)
      await update(id, ({ segments }) => ({ segments: withTrueTimes(segments) }))
      await addPoster(id, ffmpegPath, signal)
    },
  }
}

/*
 * Downloads finished overlay films and stores each beside a small JSON file with its start time.
 * There are two ways in: collect takes one film that is reported as finished, while settle asks
 * the service about the outstanding jobs of a clip. Both end in the same shared download, so
 * simultaneous requests for one film join a single task. The clip's record decides whether a film
 * still belongs to the current apply.
 */
import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { basename } from 'node:path'
import type { ApplyStatus, FinishedOverlay, OverlayCollect } from '../../../shared/bridge/overlays.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { refused } from '../../../shared/refused.ts'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { fetchFile, FileTooLarge } from '../../files/fetch-file.ts'
import { moveFile } from '../../files/move-file.ts'
import type { ApplyRecords } from './apply-records.ts'
import type { RenderJobs } from './render-jobs.ts'

/** Fetches the films that the service makes for clips, each for the apply that waits for it. */
export interface OverlayFilms {
  collect(overlay: FinishedOverlay): Promise<OverlayCollect>
  /** Asks the service how far it is, and fetches what is finished; of these jobs alone when they are named. */
  settle(clip: LibraryClip, jobIds?: readonly string[]): Promise<ApplyStatus>
}

export interface OverlayFilmsOptions {
  records: ApplyRecords
  jobs: Pick<RenderJobs, 'state'>
  isSignedIn(): boolean
  /** Own clips whose file has this name. */
  clipsNamed(basename: string): readonly LibraryClip[]
}

/**
 * 64 MiB, or 67,108,864 bytes. A larger film is refused as too large, and settle then notes it as
 * lost.
 */
const MAX_FILM_BYTES = 64 * 2 ** 20

export function createOverlayFilms({ records, jobs, isSignedIn, clipsNamed }: OverlayFilmsOptions): OverlayFilms {
  const collecting = createSharedTasks<OverlayCollect>()

  /** The record that waits for a film; one that does not know its jobs takes every film. */
  function recordFor({ filePath }: LibraryClip, { jobId, overlayIndex }: FinishedOverlay) {
    // The index must lie below the expected count: with 3 expected, 0 to 2 pass and 3 does not. If
    // the record lists jobs, the one at that index must also have this job id.
    const record = records.read(filePath)
    const isOurs = record?.jobs.length === 0 || record?.jobs[overlayIndex]?.jobId === jobId
    return record && overlayIndex < record.expected && isOurs ? record : undefined
  }

  async function download(clip: LibraryClip, overlay: FinishedOverlay, known?: string): Promise<OverlayCollect> {
    const stem = records.overlayStem(clip.filePath, overlay.overlayIndex)
    const file = `${stem}.webm`
    // The film gets this name as the last step of a download, so its presence means that the work
    // is done.
    if (existsSync(file)) return { ok: true, file }
    let url = known
    // settle already has the address from its own query; collect does not, so the job is asked
    // here.
    if (!url) {
      const job = await jobs.state(overlay.jobId)
      if (job.state === 'lost') return refused('job-unreadable')
      if (job.state === 'pending') return refused('not-ready')
      url = job.url
    }
    // The random part keeps separate attempts from writing into the same file.
    const part = `${stem}.${randomUUID()}.part`
    try {
      await fetchFile(url, part, undefined, MAX_FILM_BYTES)
      // Checked after the download, because another apply may have taken the record's place in the
      // meantime.
      const record = recordFor(clip, overlay)
      if (!record) return refused('not-this-apply')
      // The service's answer may lack the time.
      const startSec = record.jobs[overlay.overlayIndex]?.startSec ?? overlay.startSec
      // Written before the film is moved into place, so a film under its final name has its start
      // time beside it.
      await writeFile(`${stem}.json`, JSON.stringify({ startSec, overlayIndex: overlay.overlayIndex }))
      await moveFile(part, file)
      return { ok: true, file }
    } catch (error) {
      console.warn('[overlays] a film could not be downloaded', error)
      return refused(error instanceof FileTooLarge ? 'too-large' : 'download-failed')
    } finally {
      // After a successful move there is nothing left to remove, and force keeps that from being
      // an error.
      await rm(part, { force: true }).catch(() => {}) // it goes with its folder
    }
  }

  function collectFor(clip: LibraryClip, overlay: FinishedOverlay, url?: string) {
    // The job id is part of the key, so a film from another job for the same position does not
    // join this task.
    const key = `${records.overlayStem(clip.filePath, overlay.overlayIndex)} ${overlay.jobId}`
    return collecting.share(key, () => download(clip, overlay, url))
  }

  async function settle(clip: LibraryClip, only?: readonly string[]): Promise<ApplyStatus> {
    const { filePath } = clip
    const record = records.read(filePath)
    if (!record) return records.status(filePath)
    // Positions that are lost or already staged are not asked about again. With 3 jobs, 0 staged
    // and 1 lost, only 2 is queried.
    const there = new Set([...record.lost, ...(await records.staged(filePath)).map((each) => each.overlayIndex)])
    const lost = await Promise.all(
      record.jobs.map(async ({ jobId, startSec }, overlayIndex) => {
        if (there.has(overlayIndex) || (only && !only.includes(jobId))) return []
        const job = await jobs.state(jobId)
        if (job.state === 'lost') return [overlayIndex]
        if (job.state === 'pending') return []
        const overlay = { jobId, clipBasename: basename(filePath), startSec, overlayIndex }
        const collected = await collectFor(clip, overlay, job.url)
        if (!collected.ok) console.warn('[overlays] could not collect a finished overlay: ', collected.reason)
        // Only a film that is too large is given up. After a failed download the position stays
        // open, and a later settle tries again.
        return !collected.ok && collected.reason === 'too-large' ? [overlayIndex] : []
      }),
    )
    // Losses are noted together once all jobs have answered, under the apply id read at the start.
    if (lost.flat().length > 0) await records.noteLost(filePath, record.applyId, lost.flat())
    return records.status(filePath)
  }

  return {
    settle,
    async collect(overlay) {
      if (!isSignedIn()) return refused('no-token')
      // Several clips can share the file name; the first whose record accepts this film gets it.
      const clip = clipsNamed(overlay.clipBasename).find((each) => recordFor(each, overlay))
      return clip ? collectFor(clip, overlay) : refused('not-this-apply')
    },
  }
}

import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { basename } from 'node:path'
import { defined } from '../../../shared/defined.ts'
import { freePath } from '../../files/capture-names.ts'
import { moveFilm } from '../../files/move-file.ts'
import { flushFile } from '../../files/replace-file.ts'
import { workFileOf } from '../../files/video-names.ts'
import { cutClip } from '../../media/clips/clip-jobs.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { THREADS_BESIDE_GAME } from '../../media/camera/beside-game.ts'
import type { LibraryCore } from '../library-core.ts'

export interface FinishedCapture {
  /** False while the file is still where the recorder put it; the next start brings it into the library. */
  ok: boolean
  finalPath: string
  finalDurationSec: number
}

export interface ExactTrim {
  actualSec?: number
  trim: boolean
  startSec?: number
  endSec?: number
}

const TOLERANCE_SEC = 0.4

/** The recorder's buffer begins a little early: the last `targetSec` seconds are what was asked for. */
export function planExactTrim({
  targetSec,
  replayDurationMs = 0,
  probedDurationSec = 0,
  toleranceSec = TOLERANCE_SEC,
}: {
  targetSec: number
  replayDurationMs?: number | undefined
  probedDurationSec?: number | undefined
  toleranceSec?: number
}): ExactTrim {
  const actualSec = [replayDurationMs / 1000, probedDurationSec].find((sec) => sec > 0 && Number.isFinite(sec))
  // The milliseconds keep a length of exactly the tolerance from being cut by a rounding error.
  const excessMs = Math.round(((actualSec ?? 0) - targetSec) * 1000)
  if (actualSec === undefined || !(targetSec > 0) || excessMs <= toleranceSec * 1000)
    return defined({ actualSec, trim: false })
  return { actualSec, trim: true, startSec: excessMs / 1000, endSec: actualSec }
}

async function cutInPlace(ffmpeg: string, path: string, range: { startSec: number; endSec: number }) {
  const output = workFileOf(path)
  try {
    await cutClip(ffmpeg, { input: path, output, ...range, mostThreads: THREADS_BESIDE_GAME })
    const cutSec = (await readDuration(output)) ?? 0
    // If the recorder reports a longer clip than it wrote, the cut would begin too late, or after the end.
    if (cutSec < range.endSec - range.startSec - TOLERANCE_SEC) throw new Error(`only ${cutSec} s would be left`)
    await flushFile(output)
    await moveFilm(output, path)
    return true
  } catch (error) {
    console.warn('[recorder] exact-length trim failed — promoting the untrimmed clip', error)
    await rm(output, { force: true })
    return false
  }
}

export function createFinishCapture({ folders, ffmpegPath }: Pick<LibraryCore, 'folders' | 'ffmpegPath'>) {
  /** Gives a fresh recording its exact length and moves it into the library. Fails when the file is not there. */
  return async function finalizeCapturedClip({
    stagedPath,
    targetSec,
    replayDurationMs,
  }: {
    stagedPath: string
    targetSec: number
    replayDurationMs?: number | undefined
  }): Promise<FinishedCapture> {
    const isReported = replayDurationMs !== undefined && replayDurationMs > 0 && Number.isFinite(replayDurationMs)
    const probedDurationSec = isReported ? undefined : await readDuration(stagedPath)
    const { actualSec, startSec, endSec } = planExactTrim({ targetSec, replayDurationMs, probedDurationSec })
    const ffmpeg = ffmpegPath()
    const trimmed =
      ffmpeg !== undefined &&
      startSec !== undefined &&
      endSec !== undefined &&
      (await cutInPlace(ffmpeg, stagedPath, { startSec, endSec }))

    const finalPath = freePath(folders.clips, basename(stagedPath))
    try {
      await moveFilm(stagedPath, finalPath)
    } catch (error) {
      if (!existsSync(stagedPath)) throw error
      console.error(
        `[recorder] could not move the clip into the library; parked at ${stagedPath} for recovery on next launch`,
        error,
      )
      const finalDurationSec = (await readDuration(stagedPath)) ?? actualSec ?? targetSec
      return { ok: false, finalPath: stagedPath, finalDurationSec }
    }
    // Not awaited, but needed: games do crash the whole machine.
    void flushFile(finalPath).catch((error: unknown) => console.warn('[recorder] a clip could not be flushed', error))
    const finalDurationSec = (await readDuration(finalPath)) ?? (trimmed ? targetSec : (actualSec ?? targetSec))
    const file = basename(finalPath)
    console.log('[recorder] clip cut', {
      file,
      targetSec,
      replayDurationMs,
      probedDurationSec,
      trimmed,
      finalDurationSec,
    })
    return { ok: true, finalPath, finalDurationSec }
  }
}

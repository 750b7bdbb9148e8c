import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { rm, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import {
  ALREADY_SENDING,
  FILE_NOT_FOUND,
  type LibraryClip,
  type UploadResult,
} from '../../../shared/records/library.ts'
import { fingerprint } from '../../files/file-print.ts'
import { isBeingWritten } from '../../files/open-writers.ts'
import { stripAudio } from '../../media/clips/clip-jobs.ts'
import { aborted, failed, reasonOf } from '../../service/service-api.ts'
import type { LibraryCore } from '../library-core.ts'
import { sameFileKey, type ProcessingJobs } from '../list/processing.ts'

const MIB = 1024 * 1024
export const MAX_DIRECT_POST_BYTES = 99 * MIB
export const MAX_CLOUD_BYTES = 500 * MIB
const LOOK_AGAIN_MS = 1000

/**
 * The key for sending a clip as a post. It differs from the clip's id, as its copy for the cloud library may be sent at
 * the same time.
 */
export const postKey = (clipId: string) => `post:${clipId}`

/** What one upload needs: the clip as it is now, the file to send, and the signal that cancels it. */
export interface Transfer {
  clip: LibraryClip
  /** The clip's file, or a silent copy of it. */
  file: string
  signal: AbortSignal
  /** The clip is no longer as it is sent. */
  isOutdated(): boolean
  /** Gone when the transfer ends. */
  silentCopyOf(path: string): Promise<string>
}

/**
 * Everything that sends a clip's file goes through here. It waits for unfinished edits, and leaves out sound that the
 * player has muted.
 */
export interface ClipTransfers {
  /**
   * Runs one transfer at a time for each key, which is usually the clip's id. It is cancelled when the player signs
   * out. Never throws: the answer says why a clip wasn't sent.
   */
  run(
    id: string,
    maxBytes: number,
    send: (transfer: Transfer) => Promise<UploadResult>,
    key?: string,
  ): Promise<UploadResult>
  isRunning(id: string): boolean
  cancel(key: string): void
  /** To be called when a clip has changed: a transfer that still sends its old file starts over. */
  restartOutdated(id: string): void
  /** Runs a task with the file that is sent for the clip. */
  withFile<T>(clip: LibraryClip, use: (file: string) => Promise<T>): Promise<T>
}

export const sizeOf = async (path: string) => (await stat(path)).size

/** Two clips with the same version send the same file. */
export const versionOf = ({ filePath, muted }: LibraryClip) => JSON.stringify([muted, fingerprint(filePath)])

/** Says in the answer's own words why a clip is not sent. */
class NotSent extends Error {
  readonly status: number
  constructor(message: string, status = 0) {
    super(message)
    this.status = status
  }
}

interface RunningTransfer {
  readonly abort: AbortController
  /** Known once the transfer has seen the clip. */
  isOutdated?: () => boolean
  /** It was stopped to begin anew. */
  startsAgain?: boolean
}

async function checkSize(path: string, maxBytes: number) {
  if ((await sizeOf(path)) > maxBytes) throw new NotSent('clip-too-large', 413)
}

export function createClipTransfers(
  core: Pick<LibraryCore, 'access' | 'clips' | 'ffmpegPath' | 'locks' | 'tempFolder'>,
  processing: Pick<ProcessingJobs, 'list' | 'onChange'>,
  session: () => AbortSignal,
): ClipTransfers {
  const { access, clips, ffmpegPath, locks, tempFolder } = core
  const running = new Map<string, RunningTransfer>()

  const isInTheMaking = (path: string) =>
    processing.list().some(({ filePath }) => filePath && sameFileKey(filePath) === sameFileKey(path))

  const nextChange = (signal: AbortSignal) =>
    new Promise<void>((done) => {
      const stop = processing.onChange(end)
      signal.addEventListener('abort', end, { once: true })
      function end() {
        stop()
        signal.removeEventListener('abort', end)
        done()
      }
    })

  /** Waits while another program still writes the clip, which is listed as soon as that begins. */
  async function written(id: string, signal: AbortSignal) {
    while (!signal.aborted && (await isBeingWritten(clips.find(id)?.filePath ?? '')))
      await wait(LOOK_AGAIN_MS, undefined, { signal }).catch(() => {})
  }

  /** Waits until a camera has been drawn in, or a trim has ended, so that the result is sent. */
  async function settled(id: string, signal: AbortSignal): Promise<LibraryClip> {
    await written(id, signal)
    for (;;) {
      const clip = clips.find(id)
      if (signal.aborted) throw new NotSent('aborted')
      if (!clip) throw new NotSent(FILE_NOT_FOUND)
      if (locks.isHeld(id)) await locks.ended(id)
      else if (isInTheMaking(clip.filePath)) await nextChange(signal)
      else return clip
    }
  }

  /** Runs a task with silent copies that are deleted after it. */
  async function withSilentCopies<T>(
    task: (silentCopyOf: Transfer['silentCopyOf']) => Promise<T>,
    signal?: AbortSignal,
  ) {
    const copies: string[] = []
    async function silentCopyOf(path: string) {
      const ffmpeg = ffmpegPath()
      if (!ffmpeg) throw new NotSent('mute-strip-failed')
      const copy = join(tempFolder, `kestova-mute-${randomUUID()}${extname(path) || '.mp4'}`)
      copies.push(copy)
      await stripAudio(ffmpeg, { input: path, output: copy }, { signal }).catch((error: unknown) => {
        if (!signal?.aborted) console.warn('[media] a clip’s sound could not be left out', error)
        throw new NotSent(signal?.aborted ? 'aborted' : 'mute-strip-failed')
      })
      return copy
    }
    try {
      return await task(silentCopyOf)
    } finally {
      // What can't be deleted lies in the system's temporary folder.
      await Promise.all(copies.map((copy) => rm(copy, { force: true }).catch(() => {})))
    }
  }

  async function sendClip(
    id: string,
    maxBytes: number,
    send: (transfer: Transfer) => Promise<UploadResult>,
    transfer: RunningTransfer,
    signal: AbortSignal,
  ): Promise<UploadResult> {
    try {
      const clip = await settled(id, signal)
      const version = versionOf(clip)
      const { filePath, muted } = clip
      const isOutdated = () => {
        const now = clips.find(id)
        return !now || versionOf(now) !== version
      }
      transfer.isOutdated = isOutdated
      if (!(await access.isAllowed(filePath)) || !existsSync(filePath)) return failed(FILE_NOT_FOUND)
      return await withSilentCopies(async (silentCopyOf) => {
        if (!muted) await checkSize(filePath, maxBytes)
        const file = muted ? await silentCopyOf(filePath) : filePath
        if (muted) await checkSize(file, maxBytes)
        return send({ clip, file, signal, isOutdated, silentCopyOf })
      }, signal)
    } catch (error) {
      if (signal.aborted) return aborted()
      return failed(reasonOf(error, 'read error'), error instanceof NotSent ? error.status : 0)
    }
  }

  return {
    async run(id, maxBytes, send, key = id) {
      if (!clips.find(id)) return failed(FILE_NOT_FOUND)
      if (running.has(key)) return failed(ALREADY_SENDING)
      const player = session()
      try {
        for (;;) {
          const transfer: RunningTransfer = { abort: new AbortController() }
          running.set(key, transfer)
          const signal = AbortSignal.any([transfer.abort.signal, player])
          const result = await sendClip(id, maxBytes, send, transfer, signal)
          if (result.ok || !transfer.startsAgain || player.aborted) return result
        }
      } finally {
        running.delete(key)
      }
    },
    isRunning: (id) => running.has(id),
    cancel(key) {
      const transfer = running.get(key)
      if (!transfer) return
      transfer.startsAgain = false
      transfer.abort.abort()
    },
    restartOutdated(id) {
      const transfer = running.get(id)
      if (!transfer?.isOutdated?.()) return
      transfer.startsAgain = true
      transfer.abort.abort()
    },
    withFile: ({ filePath, muted }, use) =>
      withSilentCopies(async (silentCopyOf) => use(muted ? await silentCopyOf(filePath) : filePath)),
  }
}

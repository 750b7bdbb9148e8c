/*
 * Turns the game's current frame into a PNG with its size: the caller's function writes a
 * temporary JPEG, and ffmpeg converts it. Writing and converting together race against
 * `TAKING_MS`. Failures are logged and become undefined, so callers handle one kind of missing
 * frame.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { runFfmpeg } from '../../media/tool/run-ffmpeg.ts'
import type { Frame } from '../../platform/sidecar-protocol.ts'

const TAKING_MS = 10_000
const DECODE_MS = 8_000
const MAX_PICTURE_BYTES = 200 * 1024 * 1024
const PNG_WIDTH_AT = 16
const PNG_HEIGHT_AT = 20

/** Reads a picture file as PNG. */
async function readFrame(ffmpegPath: string, path: string): Promise<Frame> {
  const args = ['-v', 'error', '-i', path, '-frames:v', '1', '-f', 'image2pipe', '-c:v', 'png', '-']
  const { stdout } = await runFfmpeg(ffmpegPath, args, DECODE_MS, 'frame', { maxBytes: MAX_PICTURE_BYTES })
  // Width and height are four-byte numbers at bytes 16 and 20 of a PNG, so anything up to 24 bytes
  // holds no picture after them, and shorter output would make the reads below throw.
  if (stdout.length <= PNG_HEIGHT_AT + 4) throw new Error('the captured frame could not be decoded')
  return {
    pngBase64: stdout.toString('base64'),
    width: stdout.readUInt32BE(PNG_WIDTH_AT),
    height: stdout.readUInt32BE(PNG_HEIGHT_AT),
  }
}

interface FrameTools {
  tempFolder: string
  ffmpegPath: () => string | undefined
}

/** The file is gone afterwards. */
async function takeFrame({ tempFolder, ffmpegPath }: FrameTools, write: (path: string) => Promise<unknown>) {
  const path = join(tempFolder, `snip-${Date.now()}.jpg`)
  try {
    await write(path)
    const ffmpeg = ffmpegPath()
    if (!ffmpeg) throw new Error('there is no media tool to read the frame with')
    return await readFrame(ffmpeg, path)
  } finally {
    // With `force`, a file that was never written is no error here, so the first failure is the
    // one reported.
    await rm(path, { force: true })
  }
}

/**
 * Gives a function a file name to write the game's frame to, and reads that file. One at a time; undefined if no frame
 * comes.
 */
export function createFrameTaker(tools: FrameTools) {
  let isTaking = false

  return async (write: (path: string) => Promise<unknown>): Promise<Frame | undefined> => {
    if (isTaking) return undefined
    isTaking = true
    let giveUp: NodeJS.Timeout | undefined
    const tooLate = new Promise<undefined>((resolve) => {
      giveUp = setTimeout(resolve, TAKING_MS, undefined)
    })
    // The flag falls when the work itself settles, not when the time limit passes. A caller who
    // got undefined after ten seconds can therefore get undefined again while the late write still
    // runs.
    const frame = takeFrame(tools, write)
      .catch((error: unknown) => {
        console.warn('[overlay] takeScreenshot failed', error)
        return undefined
      })
      .finally(() => {
        isTaking = false
        clearTimeout(giveUp)
      })
    return Promise.race([frame, tooLate])
  }
}

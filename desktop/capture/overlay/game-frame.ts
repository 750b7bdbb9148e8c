import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { runFfmpeg } from '../../media/tool/run-ffmpeg.ts'
import type { Frame } from '../../platform/sidecar-protocol.ts'

const DECODE_MS = 8_000
const MAX_PICTURE_BYTES = 200 * 1024 * 1024
const PNG_WIDTH_AT = 16
const PNG_HEIGHT_AT = 20

/** Reads a picture file as PNG. */
async function readFrame(ffmpegPath: string, path: string): Promise<Frame> {
  const args = ['-v', 'error', '-i', path, '-frames:v', '1', '-f', 'image2pipe', '-c:v', 'png', '-']
  const { stdout } = await runFfmpeg(ffmpegPath, args, DECODE_MS, 'frame', { maxBytes: MAX_PICTURE_BYTES })
  if (stdout.length <= PNG_HEIGHT_AT + 4) throw new Error('the captured frame could not be decoded')
  return {
    pngBase64: stdout.toString('base64'),
    width: stdout.readUInt32BE(PNG_WIDTH_AT),
    height: stdout.readUInt32BE(PNG_HEIGHT_AT),
  }
}

/** Lets somebody write the game's frame to a file of its own, and reads it. The file is gone afterwards. */
export async function takeGameFrame(
  { ffmpegPath, tempFolder }: { ffmpegPath: string | undefined; tempFolder: string },
  write: (path: string) => Promise<unknown>,
): Promise<Frame> {
  const path = join(tempFolder, `snip-${Date.now()}.jpg`)
  try {
    await write(path)
    if (!ffmpegPath) throw new Error('there is no media tool to read the frame with')
    return await readFrame(ffmpegPath, path)
  } finally {
    await rm(path, { force: true })
  }
}

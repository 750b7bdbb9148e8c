import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { DesktopWindow, DesktopWindows } from '../runtime/windows/desktop.ts'

const PICTURE_TIMEOUT_MS = 8_000
const MAX_PICTURE_BYTES = 200 * 1024 * 1024
const execute = promisify(execFile)

/** Takes one picture of what a window shows, without its frame and the pointer; `output` says how and where to. */
export async function grabWindow(
  desktop: DesktopWindows,
  ffmpegPath: string,
  window: DesktopWindow,
  output: readonly string[],
): Promise<Buffer> {
  // By the time the tool has started, the game has drawn what a banner covered.
  const letGo = await desktop.keepPicture(window.id)
  try {
    const picture = await desktop.pictureOf(window)
    if (!picture) throw new Error('nothing of the window is to be seen')
    const grab = ['-draw_mouse', '0', ...desktop.mediaInput(picture)]
    const { stdout } = await execute(ffmpegPath, ['-v', 'error', ...grab, '-frames:v', '1', ...output], {
      encoding: 'buffer',
      timeout: PICTURE_TIMEOUT_MS,
      maxBuffer: MAX_PICTURE_BYTES,
    })
    return stdout
  } finally {
    letGo?.()
  }
}

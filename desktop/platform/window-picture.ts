import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { DesktopWindow, DesktopWindows } from '../runtime/windows/desktop.ts'

const PICTURE_TIMEOUT_MS = 8_000
const MAX_PICTURE_BYTES = 200 * 1024 * 1024
const execute = promisify(execFile)

/**
 * For a media tool that takes pictures of the screen. It does not say that it can count real pixels; on a scaled screen
 * Windows would show it a smaller one.
 */
export const pictureEnvironment: NodeJS.ProcessEnv =
  process.platform === 'win32' ? { ...process.env, __COMPAT_LAYER: 'HighDpiAware' } : process.env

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
    const way = desktop.pictureWays.at(-1)
    const picture = await way?.pictureOf(window)
    const input = picture && way?.inputOf(picture, { frameRate: 30, hidesPointer: true })
    if (!input) throw new Error('nothing of the window is to be seen')
    const { stdout } = await execute(ffmpegPath, ['-v', 'error', ...input, '-frames:v', '1', ...output], {
      encoding: 'buffer',
      env: pictureEnvironment,
      timeout: PICTURE_TIMEOUT_MS,
      maxBuffer: MAX_PICTURE_BYTES,
    })
    return stdout
  } finally {
    letGo?.()
  }
}

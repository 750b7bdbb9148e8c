import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { DesktopWindow, DesktopWindows } from '../runtime/windows/desktop.ts'

const PICTURE_TIMEOUT_MS = 8_000
/** While there is another way to try: whoever asks does not wait long. */
const TRY_TIMEOUT_MS = 4_000
const MAX_PICTURE_BYTES = 200 * 1024 * 1024
const execute = promisify(execFile)

/**
 * For a media tool that takes pictures of the screen. It does not say that it can count real pixels; on a scaled screen
 * Windows would show it a smaller one.
 */
export const pictureEnvironment: NodeJS.ProcessEnv =
  process.platform === 'win32' ? { ...process.env, __COMPAT_LAYER: 'HighDpiAware' } : process.env

/** Ways to see a window that showed nothing of it when a later one did. */
const blindWays = new Set<string>()

/**
 * Takes one picture of what a window shows, without its frame and the pointer. `output` says how the tool writes it to its
 * standard output; the best tool is the first.
 */
export async function grabWindow(
  desktop: DesktopWindows,
  tools: readonly string[],
  window: DesktopWindow,
  output: readonly string[],
): Promise<Buffer> {
  const ways = tools
    .flatMap((tool) => desktop.pictureWays.map((way) => ({ tool, way, name: `${way.name} of ${tool}` })))
    .filter(({ name }) => !blindWays.has(name))
  const failures = new Map<string, unknown>()
  // By the time the tool has started, the game has drawn what a banner covered.
  const letGo = await desktop.keepPicture(window.id)
  try {
    for (const [place, { tool, way, name }] of ways.entries()) {
      const picture = await way.pictureOf(window)
      const input = picture && way.inputOf(picture, { frameRate: 30, hidesPointer: true })
      if (!input) continue
      const timeout = place === ways.length - 1 ? PICTURE_TIMEOUT_MS : TRY_TIMEOUT_MS
      const taken = await takePicture(tool, [...input, '-frames:v', '1', ...output], timeout).catch(
        (error: unknown) => void failures.set(name, error),
      )
      if (!taken) continue
      for (const failed of failures.keys()) blindWays.add(failed)
      return taken
    }
  } finally {
    letGo?.()
  }
  throw [...failures.values()].at(-1) ?? new Error('nothing of the window is to be seen')
}

async function takePicture(tool: string, args: readonly string[], timeout: number) {
  const { stdout } = await execute(tool, ['-v', 'error', ...args], {
    encoding: 'buffer',
    env: pictureEnvironment,
    timeout,
    maxBuffer: MAX_PICTURE_BYTES,
    windowsHide: true, // it would take the keyboard from the game
  })
  if (stdout.length === 0) throw new Error('the media tool saw no picture')
  return stdout
}

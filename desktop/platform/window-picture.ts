import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { DesktopWindow, DesktopWindows } from '../runtime/windows/desktop.ts'

const PICTURE_TIMEOUT_MS = 8_000
/** The time limit for one way while there is another one to try. */
const TRY_TIMEOUT_MS = 4_000
const MAX_PICTURE_BYTES = 200 * 1024 * 1024
const execute = promisify(execFile)

/**
 * The environment for a media tool that records the screen. Tells Windows that the tool can deal with real pixels.
 * Otherwise, a scaled screen would look smaller to it.
 */
export const pictureEnvironment: NodeJS.ProcessEnv =
  process.platform === 'win32' ? { ...process.env, __COMPAT_LAYER: 'HighDpiAware' } : process.env

/** Ways that gave an empty picture of a window of which a later way gave a real one. */
const blindWays = new Set<string>()

/**
 * Takes one picture of what a window shows, without its frame and the pointer. `output` says how the tool writes it to
 * its standard output; the best tool is the first.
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
  // Starts now, so that the game has drawn what a banner covered by the time the tool records.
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

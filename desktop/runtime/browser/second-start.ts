import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { connect } from 'node:net'
import { join } from 'node:path'

const ANSWER_MS = 1000

/**
 * Chromium allows one process for each profile: a second start sends its arguments to the first over a socket in the
 * profile folder, and ends. This sends the same message without starting a process. False when nobody took it, and on
 * Windows, which has no such socket.
 */
async function tellRunning(profileFolder: string, command: readonly string[]): Promise<boolean> {
  const socket = connect(join(profileFolder, 'SingletonSocket'))
  try {
    const signal = AbortSignal.timeout(ANSWER_MS)
    await once(socket, 'connect', { signal })
    socket.end(['START', process.cwd(), ...command].join('\0'))
    const [answer] = (await once(socket, 'data', { signal })) as [Buffer]
    return answer.toString().startsWith('ACK')
  } catch {
    return false
  } finally {
    socket.destroy()
  }
}

/**
 * Opens a window in the running browser, by its socket or else by a second start. The signal must abort when the
 * running browser ends: a second start would then stay as a browser of its own and block the profile.
 */
export async function startAgain(
  program: string,
  profileFolder: string,
  args: readonly string[],
  signal: AbortSignal,
): Promise<void> {
  if ((await tellRunning(profileFolder, [program, ...args])) || signal.aborted) return
  spawn(program, args, { stdio: 'ignore', signal }).on('error', (error) => {
    if (!signal.aborted) console.warn('[runtime] could not open a window', error.message)
  })
}

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { connect } from 'node:net'
import { join } from 'node:path'

const ANSWER_MS = 1000

/**
 * Says to a running browser what a second start of it says, over the socket in its profile: where it was started, and
 * its arguments. Answers whether the browser took it; on Windows there is no such socket.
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
 * Starts the browser once more, which opens a window in the running one. Its socket spares a whole start. The signal says
 * when that one has ended: a second start would stay in its place, and keep the profile from the next.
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

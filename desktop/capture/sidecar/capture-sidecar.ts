/*
 * Turns a supervised child process that speaks JSON lines into promises. A question gets an id and
 * an entry in the shared map of pending requests, then goes out through the child; the reply with
 * that id settles it. A timeout, a failed write and the end of the process settle it too, all
 * through the same removal from the map, so the first of them wins. Replies are then checked for
 * their type and read by the parsers of the window info.
 */
import { defined } from '../../../shared/defined.ts'
import type { SidecarProgram } from '../../platform/sidecar-process.ts'
import type {
  ForegroundInfo,
  Frame,
  GameWindowInfo,
  SidecarAnswer,
  SidecarCommand,
} from '../../platform/sidecar-protocol.ts'
import { createSupervisedChild } from './supervised-child.ts'
import { foregroundInfoOf, frameOf, gameWindowInfoOf, type WantedGame } from './window-info.ts'

const ANSWER_TIMEOUT_MS = 10_000

/** Knows the windows of this machine and takes still pictures of them. Every question fails while it is not there. */
export interface CaptureSidecar {
  start(): void
  stop(): void
  stopAndWait(timeoutMs?: number): Promise<void>
  isAvailable(): boolean
  capture(target?: 'foreground' | 'game', game?: WantedGame): Promise<Frame>
  foreground(): Promise<ForegroundInfo>
  windowAlive(window: WantedGame & { hwnd?: number | undefined }): Promise<boolean>
  gameWindow(game: WantedGame): Promise<GameWindowInfo>
  /** Gives the keyboard back to the game; never fails. */
  restoreFocus(): Promise<void>
}

type Reply = Readonly<Record<string, unknown>>

interface PendingRequest {
  resolve: (reply: Reply) => void
  reject: (error: Error) => void
  timer: NodeJS.Timeout
}

/**
 * An empty executable counts as not given: it becomes undefined, which JSON.stringify leaves out
 * of the message.
 */
const programOf = ({ pid, executable }: WantedGame) => defined({ pid, executable: executable || undefined })

export function createCaptureSidecar({ locate }: { locate: () => SidecarProgram }): CaptureSidecar {
  const pending = new Map<string, PendingRequest>()
  // Keeps counting across restarts, so an id is not used twice and a new process cannot answer a
  // question put to an old one.
  let requests = 0

  const child = createSupervisedChild({
    locate,
    tag: '[capture]',
    name: 'sidecar',
    consequences: { missing: 'capture disabled', givenUp: 'not restarting it again this run' },
    logsRestarts: true,
    // A reply whose id is unknown, such as one that comes after its timeout, finds no request and
    // is dropped.
    onMessage(reply) {
      const asked = take(reply['id'])
      if (reply['type'] !== 'error') return asked?.resolve(reply)
      asked?.reject(new Error(typeof reply['message'] === 'string' ? reply['message'] : 'capture failed'))
    },
    // Questions do not carry over to a restarted process; they fail at once instead of waiting for
    // their timeout. Deleting from a Map while walking its keys is allowed.
    onEnded(how) {
      for (const id of pending.keys()) take(id)?.reject(new Error(`capture sidecar ${how}`))
    },
  })

  /** Finds the request that an answer belongs to, and forgets it, so that it is settled only once. */
  function take(id: unknown) {
    const asked = typeof id === 'string' ? pending.get(id) : undefined
    if (!asked) return undefined
    clearTimeout(asked.timer)
    pending.delete(id as string)
    return asked
  }

  function request(command: SidecarCommand): Promise<Reply> {
    if (!child.isRunning()) return Promise.reject(new Error('capture sidecar is not running'))
    requests += 1
    const id = `c${requests}`
    return new Promise((resolve, reject) => {
      const fail = (error: Error) => take(id)?.reject(error)
      const timer = setTimeout(() => fail(new Error('capture sidecar timed out')), ANSWER_TIMEOUT_MS)
      // The entry must be there before the message is sent, as a failed write looks it up by id to
      // reject it.
      pending.set(id, { resolve, reject, timer })
      child.send({ id, ...command }, fail)
    })
  }

  async function ask(command: SidecarCommand, expected: SidecarAnswer['type'], missing: string) {
    const reply = await request(command)
    if (reply['type'] !== expected) throw new Error(`capture sidecar did not return ${missing}`)
    return reply
  }

  return {
    start: child.start,
    stop: child.stop,
    stopAndWait: child.stopAndWait,
    isAvailable: child.isRunning,
    async capture(target = 'foreground', game = {}) {
      // For the foreground a given game is ignored and not sent.
      const wanted = target === 'game' ? programOf(game) : {}
      return frameOf(await ask({ cmd: 'capture', target, ...wanted }, 'captured', 'a frame'))
    },
    foreground: async () => foregroundInfoOf(await ask({ cmd: 'foreground' }, 'foreground', 'foreground info')),
    async windowAlive({ hwnd, ...game }) {
      const command = { cmd: 'window-alive', ...defined({ hwnd }), ...programOf(game) } as const
      const { alive } = await ask(command, 'windowalive', 'window liveness')
      // A reply of the right type may still lack the answer. That is an error here, so that a
      // window is not taken for gone by mistake.
      if (typeof alive !== 'boolean') throw new Error('capture sidecar did not return window liveness')
      return alive
    },
    gameWindow: async (game) =>
      gameWindowInfoOf(await ask({ cmd: 'game-window', ...programOf(game) }, 'gamewindow', 'game window info')),
    // Waits for the reply like other questions, so it can take up to ten seconds to resolve when
    // none comes.
    restoreFocus: () =>
      request({ cmd: 'restore-focus' }).then(
        () => undefined,
        () => undefined, // the player can still click into the game
      ),
  }
}

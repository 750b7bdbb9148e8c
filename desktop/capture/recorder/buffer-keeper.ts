import type { RecorderPackage, RecorderStatistics } from '../../platform/game-platform.ts'
import { isSameProgram } from '../../processes/program-name.ts'
import { gameKeyOf, type CaptureWindow, type GameProcess } from '../following/game-process.ts'
import { modeOf } from './add-picture.ts'
import { windowTargetOf } from './capture-plan.ts'
import { createGameMemory, freshLoad } from './game-memory.ts'
import { createHookWatch } from './hook-watch.ts'
import { createLoadRelief } from './load-relief.ts'
import { createReconcileLoop } from './reconcile-loop.ts'
import {
  type ArmedBuffer,
  type CaptureTarget,
  createReplayBuffer,
  type ReplayBuffer,
  type ReplayBufferOptions,
} from './replay-buffer.ts'

const FAILED_STOP_MS = 1_000
/** A buffer whose game has just ended is about to be disarmed; only one that is still wanted then is started anew. */
const LOST_BUFFER_MS = 5_000
/** How long a machine is left alone that cannot even record a little beside the game. */
const REST_MS = 60_000

/**
 * Has a buffer run for as long as one is wanted, and repairs it. Callers and the package only say what has changed; one
 * loop, `bringInLine`, then starts, changes or stops the buffer.
 */
export interface BufferKeeper extends Pick<
  ReplayBuffer,
  'buffer' | 'isUncertain' | 'clipLengthSeconds' | 'onArmedChange' | 'onAdjusted'
> {
  arm(window: CaptureWindow | undefined, game: GameProcess | undefined): void
  /** Chooses anew what is recorded. */
  rearmCaptureSource(
    window: CaptureWindow | undefined,
    game: GameProcess | undefined,
    options?: { gameChanged?: boolean },
  ): void
  /** The game became known after the buffer was armed, for it or for one that has ended since. */
  noteGameIdentified(window: CaptureWindow | undefined, game: GameProcess | undefined): void
  disarm(): void
  reapplyMicrophone(): void
  /** The player wants longer clips, or a picture of another size. */
  reapplyClipSettings(): void

  /** The running buffer, as long as nothing is about to change it. */
  settledBuffer(): ArmedBuffer | undefined
  /** Whether a buffer is on its way: for a game that has just begun, or in the place of one that no longer fits. */
  isStarting(): boolean
  /** Whether there is no buffer because it would record a microphone that is off. */
  isKeptOffByMicrophone(): boolean
  /** Whether the machine was too busy to record, so that it is tried again later. */
  isResting(): boolean

  /** `cutFrom` is the buffer that ran when the cut was asked for. */
  noteCut(cutFrom: ArmedBuffer | undefined): void
  noteRejectedCut(cutFrom: ArmedBuffer | undefined, detail: string): void
  /** The recorder package has arrived; its events are told here from now on. */
  begin(): void
  onStatistics(...details: unknown[]): void
  onPackageError(...details: unknown[]): void
  /** The package has told that the buffer really records. */
  onDelivered(): void
  /** Ends once the buffer has stopped. */
  end(): Promise<void>
}

export interface BufferKeeperOptions extends Omit<ReplayBufferOptions, 'memory' | 'hook'> {
  findRecorder: () => RecorderPackage | undefined
  /** For developers: tries out the sound tracks before the first buffer. True when it ran. */
  probeMicrophoneTracks?: ((recorder: RecorderPackage) => Promise<boolean>) | undefined
}

export function createBufferKeeper(options: BufferKeeperOptions): BufferKeeper {
  const { findRecorder, settings, probeMicrophoneTracks } = options
  const loop = createReconcileLoop(bringInLine)
  const memory = createGameMemory()
  const relief = createLoadRelief(memory)
  const hook = createHookWatch({
    isReplayActive,
    isBufferWanted: () => isWanted && !replay.isUncertain(),
    giveUp: giveUpHook,
  })
  const replay = createReplayBuffer({ ...options, memory, hook })

  // What is wanted.
  let isWanted = false
  let target: CaptureTarget = { window: undefined, game: undefined }
  /** Counted, so that a rebuild asked for during another one is made too. */
  let rebuildsAsked = 0
  let rebuildsDone = 0
  /** The running buffer strains the machine too much, or is not what the player has chosen by now. */
  let isAdjustmentAsked = false
  let hasEnded = false

  // What is known of the present buffer, or of why there is none.
  /** The game that the buffer records, or is about to. */
  let plannedKey: string | undefined
  let rejectedCuts = 0
  let microphoneStays = false
  let resting: NodeJS.Timeout | undefined
  let hasProbed = false

  const isRebuildAsked = () => rebuildsAsked !== rebuildsDone
  const settledBuffer = () => (isWanted && !isRebuildAsked() && !replay.isUncertain() ? replay.buffer() : undefined)

  async function isReplayActive() {
    const state = await findRecorder()
      ?.getReplayState()
      .catch(() => undefined)
    return state === 'active'
  }

  // --- Bringing the buffer in line with what is wanted ---

  /** The loop calls this again for whatever is asked while it runs. */
  async function bringInLine() {
    const recorder = findRecorder()
    if (!recorder) return

    const isToAdjust = isAdjustmentAsked
    isAdjustmentAsked = false
    if (isToAdjust && settledBuffer()) await adjustBuffer(recorder)

    const isToReplace = isWanted && replay.buffer() && !settledBuffer()
    if (isToReplace) {
      await replay.stop(recorder)
      if (replay.buffer()) {
        console.error('[recorder] could not stop the replay buffer to rebuild it — retrying')
        loop.requestIn(FAILED_STOP_MS)
        return
      }
    }

    const rebuildsMet = rebuildsAsked
    const shouldRun = isWanted
    const isRight = () => (replay.buffer() !== undefined) === shouldRun
    if (!isRight()) await (shouldRun ? startBuffer(recorder) : replay.stop(recorder))
    rebuildsDone = rebuildsMet
    if (!isRight()) retry(shouldRun)
  }

  async function adjustBuffer(recorder: RecorderPackage) {
    const outcome = await replay.adjust(recorder, target)
    if (outcome === 'refused') rebuildsAsked += 1
    if (outcome === 'no-picture') {
      // A game that is changing its window shows it again soon. One that has ended may still be clipped until then.
      isAdjustmentAsked = true
      loop.requestIn(LOST_BUFFER_MS)
    }
  }

  async function startBuffer(recorder: RecorderPackage) {
    microphoneStays = false
    if (probeMicrophoneTracks && !hasProbed && settings.get('recordMicrophoneAudio')) {
      hasProbed = true
      if (await probeMicrophoneTracks(recorder)) return
    }
    plannedKey = gameKeyOf(target.game)
    const outcome = await replay.start(recorder, target)
    microphoneStays = outcome === 'microphone-stays'
    if (outcome !== 'started') return
    rejectedCuts = 0
    loop.resetRetries()
    relief.noteStarted()
  }

  function retry(shouldRun: boolean) {
    if (shouldRun && microphoneStays) return
    // A buffer that should have stopped still records the player: that is never given up.
    if (!loop.retry({ endless: !shouldRun }))
      console.error(
        '[recorder] the replay buffer did not come back up after 8 retries — giving up until the next game edge',
      )
  }

  // --- Asking for a change ---

  function want(window: CaptureWindow | undefined, game: GameProcess | undefined) {
    target = { window, game }
    isWanted = true
    endRest()
    loop.resetRetries()
    void loop.request()
  }

  /** The same buffer is to go on with other settings. Where the package can't do that, it is rebuilt. */
  function askAdjustment() {
    isAdjustmentAsked = true
    void loop.request()
  }

  /** The buffer doesn't do what the package says: nothing is cut from it until it has been stopped and started. */
  function distrust() {
    replay.distrust()
    void loop.request()
  }

  function rest() {
    isWanted = false
    endRest() // the buffer tells of its strain until it has stopped
    resting = setTimeout(() => want(target.window, target.game), REST_MS)
    void loop.request()
  }

  function endRest() {
    clearTimeout(resting)
    resting = undefined
  }

  function forgetLastGame() {
    memory.load = freshLoad()
    findRecorder()?.forgetFailures?.()
  }

  // --- What the package tells ---

  function onStatistics(...details: unknown[]) {
    const answer = relief.judge((details.at(-1) ?? {}) as RecorderStatistics, replay.buffer())
    if (answer === 'rebuild') askAdjustment()
    if (answer === 'disarm') rest()
  }

  /** After an error the buffer may have ended by itself, which would otherwise show only at the next clip. */
  async function onPackageError(...details: unknown[]) {
    console.warn('[recorder] package error', ...details)
    const buffer = replay.buffer()
    if (!buffer || (await isReplayActive())) return
    if (replay.buffer() !== buffer || !isWanted || replay.isUncertain()) return
    replay.distrust()
    loop.requestIn(LOST_BUFFER_MS)
  }

  function noteRejectedCut(cutFrom: ArmedBuffer | undefined, detail: string) {
    if (!cutFrom || replay.buffer() !== cutFrom || !isWanted) return
    if (hook.isOverdue()) {
      void hook.check()
      return
    }
    const hasStopped = /not\s*active/i.test(detail)
    if (!hasStopped) {
      rejectedCuts += 1
      if (rejectedCuts < 2) return // a single one may be chance
      if (cutFrom.picture.isHooked && !hook.isPending()) {
        giveUpHook()
        return
      }
    }
    hook.keepWaiting()
    distrust()
  }

  /** From now on, this game is recorded by its window. */
  function giveUpHook() {
    memory.hookDeadKey = replay.buffer()?.gameKey
    console.warn(
      '[recorder] game capture never delivered — hook blocked or owned by another capture app; rebuilding on window capture',
    )
    loop.resetRetries()
    distrust()
  }

  // --- What callers tell ---

  function arm(window: CaptureWindow | undefined, game: GameProcess | undefined) {
    if (hasEnded || !settings.get('clippingEnabled')) return
    if ((replay.buffer() || loop.isRunning) && gameKeyOf(game) !== plannedKey) {
      forgetLastGame()
      rebuildsAsked += 1
    }
    want(window, game)
  }

  function rearmCaptureSource(
    window: CaptureWindow | undefined,
    game: GameProcess | undefined,
    { gameChanged = false } = {},
  ) {
    if (hasEnded || !settings.get('clippingEnabled')) return
    if (gameChanged) forgetLastGame()
    const buffer = replay.buffer()
    const shown = windowTargetOf(window, settings.get('captureSourceMode'))
    const isRecorded = isSameProgram(buffer?.picture.windowExecutable, shown?.executable)
    if (gameChanged || !isRecorded) rebuildsAsked += 1
    // The recording follows its window into full screen and back. A new one would lose the seconds before.
    else if (buffer) buffer.picture = { ...buffer.picture, mode: modeOf(window) }
    want(window, game)
  }

  function noteGameIdentified(window: CaptureWindow | undefined, game: GameProcess | undefined) {
    const knownKey = gameKeyOf(target.game)
    const key = gameKeyOf(game)
    if (!settings.get('clippingEnabled') || !isWanted || !key || key === knownKey) return
    if (knownKey) arm(window, game)
    else checkSource({ window, game }, key)
  }

  /** The buffer was armed for a window alone. Its game, known by now, may have to be recorded in another way. */
  function checkSource(identified: CaptureTarget, gameKey: string) {
    target = identified
    const recorded = replay.buffer()?.picture.windowExecutable
    const executable = identified.game?.executable
    const isOtherWindow = recorded && executable ? !isSameProgram(recorded, executable) : false
    const plan = replay.planFor(target)
    if (plan === 'foreground' && !isOtherWindow) {
      plannedKey = gameKey
      return
    }
    const why = isOtherWindow ? `${plan}, armed on another process window` : plan
    console.log(`[recorder] game identified after the buffer armed — re-planning its capture source (${why})`)
    rebuildsAsked += 1
    loop.resetRetries()
    void loop.request()
  }

  function disarm() {
    isWanted = false
    endRest()
    memory.forget()
    forgetLastGame()
    hook.forget()
    loop.resetRetries()
    void loop.request()
  }

  return {
    arm,
    rearmCaptureSource,
    noteGameIdentified,
    disarm,
    reapplyMicrophone() {
      if (!isWanted) return
      loop.resetRetries()
      askAdjustment()
    },
    reapplyClipSettings: askAdjustment,
    onArmedChange: replay.onArmedChange,
    onAdjusted: replay.onAdjusted,
    buffer: replay.buffer,
    settledBuffer,
    isUncertain: replay.isUncertain,
    isStarting: () => isWanted && !microphoneStays && loop.isPending && (!replay.buffer() || replay.isUncertain()),
    isKeptOffByMicrophone: () => microphoneStays,
    isResting: () => resting !== undefined,
    clipLengthSeconds: replay.clipLengthSeconds,
    noteCut(cutFrom) {
      if (replay.buffer() !== cutFrom) return
      rejectedCuts = 0
      hook.delivered()
    },
    noteRejectedCut,
    begin: () => void loop.request(),
    onStatistics,
    onPackageError,
    onDelivered() {
      hook.delivered()
      relief.noteStarted()
    },
    async end() {
      hasEnded = true
      endRest()
      loop.end()
      isWanted = false
      await loop.request()
    },
  }
}

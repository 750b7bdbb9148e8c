import { mkdirSync } from 'node:fs'
import { createNews } from '../../../shared/news.ts'
import type { RecorderError, RecorderPackage, RecorderStatistics } from '../../platform/game-platform.ts'
import { isSameProgram } from '../../processes/program-name.ts'
import { gameKeyOf, type CaptureWindow, type GameProcess } from '../following/game-process.ts'
import { modeOf, type FindGameWindow } from './add-picture.ts'
import { ISOLATED_MICROPHONE_MASK } from './audio-tracks.ts'
import { type CapturePlan, chooseCapturePlan, windowTargetOf } from './capture-plan.ts'
import { isHardwareEncoder } from './encoder-tuning.ts'
import { learnFromFailedStart } from './failed-start.ts'
import { createGameMemory, freshLoad } from './game-memory.ts'
import { createHookWatch } from './hook-watch.ts'
import { createLoadRelief } from './load-relief.ts'
import { prepareBuffer, type PreparedBuffer } from './prepare-buffer.ts'
import { createReconcileLoop } from './reconcile-loop.ts'
import type { RecorderSettings } from './recorder-settings.ts'

/** More than a clip needs, so that its first second is still there when it is cut. */
const EXTRA_BUFFER_SECONDS = 10
const FAILED_STOP_MS = 1_000
/** A buffer whose game has just ended is about to be disarmed; only one that is still wanted then is started anew. */
const LOST_BUFFER_MS = 5_000
/** How long a machine is left alone that cannot even record a little beside the game. */
const REST_MS = 60_000

/** A buffer that runs. Each has its own record, so that late answers about an earlier one can be told apart. */
interface ArmedBuffer {
  gameKey: string | undefined
  picture: PreparedBuffer['picture']
  sound: PreparedBuffer['sound']
  /** How many lines its pictures have at most; 0 when they have as many as the game. */
  maxHeight: number
  /** The hardware encoder at work, when the software encoder could take its place. */
  leavableEncoder: string | undefined
}

const warnOfListener = (error: unknown) => console.warn('[recorder] an armed-state listener failed', error)

function whatRecords({ settings, sound, hasSoftwareEncoder }: PreparedBuffer) {
  const { type } = settings.videoEncoderSettings
  return {
    sound,
    maxHeight: settings.videoSettings.maxHeight ?? 0,
    leavableEncoder: hasSoftwareEncoder && isHardwareEncoder(type) ? type : undefined,
  }
}

/** Has the package keep a buffer that suits the game, and repairs it. */
export interface BufferKeeper {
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
  onArmedChange(listener: (armed: boolean) => void): () => void
  /** The running buffer goes on with other settings. */
  onAdjusted(listener: () => void): () => void

  buffer(): ArmedBuffer | undefined
  /** The running buffer, as long as nothing is about to change it. */
  settledBuffer(): ArmedBuffer | undefined
  /** Whether the package may be doing something else than is believed here. */
  isUncertain(): boolean
  /** Whether a buffer is on its way: for a game that has just begun, or in the place of one that no longer fits. */
  isStarting(): boolean
  /** Whether there is no buffer because it would record a microphone that is off. */
  isKeptOffByMicrophone(): boolean
  /** Whether the machine was too busy to record, so that it is tried again later. */
  isResting(): boolean
  clipLengthSeconds(): number

  noteCut(cutFrom: ArmedBuffer | undefined): void
  noteRejectedCut(cutFrom: ArmedBuffer | undefined, detail: string): void
  /** The recorder package has arrived; its events are told here from now on. */
  begin(): void
  onStatistics(...details: unknown[]): void
  onPackageError(...details: unknown[]): void
  onDelivered(): void
  /** Ends once the buffer has stopped. */
  end(): Promise<void>
}

export interface BufferKeeperOptions {
  findRecorder: () => RecorderPackage | undefined
  settings: RecorderSettings
  /** Where new clips wait for the library. */
  stagingFolder: string
  findGameWindow: FindGameWindow
  /** What is still to be cut from the buffer must be cut now. */
  beforeStop?: (() => void) | undefined
  /** Tries the sound tracks before the first buffer; true when it ran. */
  probeMicrophoneTracks?: ((recorder: RecorderPackage) => Promise<boolean>) | undefined
}

export function createBufferKeeper(options: BufferKeeperOptions): BufferKeeper {
  const { findRecorder, settings, stagingFolder, findGameWindow, probeMicrophoneTracks } = options
  const loop = createReconcileLoop(bringInLine)
  const memory = createGameMemory()
  const relief = createLoadRelief(memory)
  const armedChange = createNews<boolean>(warnOfListener)
  const adjusted = createNews(warnOfListener)
  let hasEnded = false

  let wanted = false
  let window: CaptureWindow | undefined
  let game: GameProcess | undefined
  let rebuildsAsked = 0
  let rebuildsDone = 0
  /** The running buffer strains the machine too much, or is not what the player has chosen by now. */
  let isAdjustmentAsked = false

  let buffer: ArmedBuffer | undefined
  /** The game that the buffer records, or is about to. */
  let plannedKey: string | undefined
  let isUncertain = false
  let microphoneStays = false
  let hasProbed = false
  let clipLengthSeconds = settings.get('clipLengthSeconds')

  let rejections = 0
  let resting: NodeJS.Timeout | undefined

  const planNow = () =>
    chooseCapturePlan({
      window,
      game,
      mode: settings.get('captureSourceMode'),
      hookDeadKey: memory.hookDeadKey,
      foregroundRefusedKey: memory.foregroundRefusedKey,
    })
  const isReplayActive = async () => {
    const state = await findRecorder()
      ?.getReplayState()
      .catch(() => undefined)
    return state === 'active'
  }
  /** A window's recording follows it into full screen and back: the seconds before are worth more than a new start. */
  const isRecorded = (shown: CaptureWindow | undefined) =>
    isSameProgram(
      buffer?.picture.windowExecutable,
      windowTargetOf(shown, settings.get('captureSourceMode'))?.executable,
    )
  const isRebuildAsked = () => rebuildsAsked !== rebuildsDone
  const hook = createHookWatch({
    isReplayActive,
    isBufferWanted: () => wanted && !isUncertain,
    giveUp: giveUpHook,
  })

  function setBuffer(next: ArmedBuffer | undefined) {
    buffer = next
    armedChange.tell(next !== undefined)
  }

  // --- Bringing the buffer in line with what is wanted ---

  async function bringInLine() {
    const recorder = findRecorder()
    if (!recorder) return
    const isToAdjust = isAdjustmentAsked
    isAdjustmentAsked = false // the player may ask for the next one meanwhile
    if (isToAdjust && buffer && wanted && !isRebuildAsked() && !isUncertain && !(await adjust(recorder, buffer)))
      rebuildsAsked += 1
    if (buffer && wanted && (isRebuildAsked() || isUncertain)) {
      await stopBuffer(recorder)
      if (buffer) {
        console.error('[recorder] could not stop the replay buffer to rebuild it — retrying')
        loop.requestIn(FAILED_STOP_MS)
        return
      }
    }
    const asked = rebuildsAsked
    const target = wanted
    if ((buffer !== undefined) !== target) await (target ? startBuffer(recorder) : stopBuffer(recorder))
    rebuildsDone = asked
    if ((buffer !== undefined) !== target) retry(target)
  }

  function retry(target: boolean) {
    if (target && microphoneStays) return
    // A buffer that should have stopped still records the player: that is never given up.
    if (!loop.retry({ endless: !target }))
      console.error(
        '[recorder] the replay buffer did not come back up after 8 retries — giving up until the next game edge',
      )
  }

  function rebuild() {
    rebuildsAsked += 1
    loop.resetRetries()
    void loop.request()
  }

  /** The package does not do what it should: the buffer is stopped and started. */
  function distrust() {
    isUncertain = true
    void loop.request()
  }

  async function stopBuffer(from: RecorderPackage) {
    if (!buffer) return
    try {
      options.beforeStop?.()
      isUncertain = true // until it has stopped, the package refuses cuts already
      await from.stopReplays()
      hook.stopped()
      isUncertain = false
      setBuffer(undefined)
    } catch (error) {
      isUncertain = true
      console.warn('[recorder] stopping the replay buffer failed', error)
    }
  }

  function prepare(on: RecorderPackage, plan: CapturePlan) {
    const { load } = memory
    const encoder = load.isRefused ? 'default' : load.isSoftware ? 'software' : 'setting'
    return prepareBuffer(on, { plan, window, game, tier: load.tier, encoder }, { settings, findGameWindow })
  }

  function replayOptions({ sound }: PreparedBuffer) {
    clipLengthSeconds = settings.get('clipLengthSeconds')
    return {
      bufferSecond: clipLengthSeconds + EXTRA_BUFFER_SECONDS,
      ...(sound.hasIsolatedMicrophone && { audioTrack: ISOLATED_MICROPHONE_MASK }),
    }
  }

  /** Has the running buffer go on with other settings. False when only a new one can have them. */
  async function adjust(on: RecorderPackage, running: ArmedBuffer) {
    try {
      const prepared = on.adjustReplays && (await prepare(on, planNow()))
      if (prepared === 'no-picture') {
        // The player may still want the last seconds of a game that has ended. One that changes its window shows it soon.
        isAdjustmentAsked = true
        loop.requestIn(LOST_BUFFER_MS)
        return true
      }
      if (!prepared || typeof prepared === 'string') return false
      await on.adjustReplays?.(replayOptions(prepared), prepared.settings)
      Object.assign(running, whatRecords(prepared))
      adjusted.tell()
      console.log(`[recorder] capture setup: ${prepared.description}`)
      return true
    } catch (error) {
      console.warn('[recorder] the running buffer did not take other settings', error)
      return false
    }
  }

  async function startBuffer(on: RecorderPackage) {
    microphoneStays = false
    if (probeMicrophoneTracks && !hasProbed && settings.get('recordMicrophoneAudio')) {
      hasProbed = true
      if (await probeMicrophoneTracks(on)) return
    }
    const plan = planNow()
    const gameKey = gameKeyOf(game)
    plannedKey = gameKey
    try {
      const prepared = await prepare(on, plan)
      microphoneStays = prepared === 'microphone-stays'
      if (typeof prepared === 'string') return

      mkdirSync(stagingFolder, { recursive: true })
      hook.expect()
      const where = { rootFolder: stagingFolder }
      await on.startReplays({ ...replayOptions(prepared), ...where }, prepared.settings).catch((error: unknown) => {
        const mode = settings.get('captureSourceMode')
        learnFromFailedStart(memory, error, { prepared, plan, gameKey, mode })
        throw error
      })
      noteStarted(prepared, gameKey)
    } catch (error) {
      const { code, codeStr, internalError } = (error ?? {}) as Partial<RecorderError>
      const internal = internalError instanceof Error ? internalError.message : internalError
      console.error('[recorder] arming replay buffer failed', error, { code, codeStr, internalError: internal })
    }
  }

  function noteStarted(prepared: PreparedBuffer, gameKey: string | undefined) {
    const { picture } = prepared
    memory.foregroundWorked()
    memory.load.refusals = 0
    rejections = 0
    isUncertain = false
    loop.resetRetries()
    relief.noteStarted()
    setBuffer({ gameKey, picture, ...whatRecords(prepared) })
    hook.started(gameKey, picture.isHooked)
    console.log('[recorder] replay buffer armed')
    console.log(`[recorder] capture setup: ${prepared.description}`)
  }

  function giveUpHook() {
    memory.hookDeadKey = buffer?.gameKey
    console.warn(
      '[recorder] game capture never delivered — hook blocked or owned by another capture app; rebuilding on window capture',
    )
    loop.resetRetries()
    distrust()
  }

  // --- What the package tells ---

  /** A buffer that ended by itself would only be missed at the next clip. */
  async function onPackageError(...details: unknown[]) {
    console.warn('[recorder] package error', ...details)
    const before = buffer
    if (!before) return
    const isActive = await isReplayActive()
    if (isActive || buffer !== before || !wanted || isUncertain) return
    isUncertain = true
    loop.requestIn(LOST_BUFFER_MS)
  }

  function onStatistics(...details: unknown[]) {
    const answer = relief.judge((details.at(-1) ?? {}) as RecorderStatistics, buffer)
    if (answer === 'rebuild') askAdjustment()
    if (answer === 'disarm') rest()
  }

  function askAdjustment() {
    isAdjustmentAsked = true
    void loop.request()
  }

  function rest() {
    wanted = false
    endRest() // the buffer tells of its strain until it has stopped
    resting = setTimeout(() => want(window, game), REST_MS)
    void loop.request()
  }

  function endRest() {
    clearTimeout(resting)
    resting = undefined
  }

  function noteRejectedCut(cutFrom: ArmedBuffer | undefined, detail: string) {
    if (!cutFrom || buffer !== cutFrom || !wanted) return
    if (hook.isOverdue()) {
      void hook.check()
      return
    }
    const isInactive = /not\s*active/i.test(detail)
    if (!isInactive) {
      rejections += 1
      if (rejections < 2) return
      if (cutFrom.picture.isHooked && !hook.isPending()) {
        giveUpHook()
        return
      }
    }
    hook.keepWaiting()
    distrust()
  }

  // --- What callers want ---

  function want(nextWindow: CaptureWindow | undefined, nextGame: GameProcess | undefined) {
    window = nextWindow
    game = nextGame
    wanted = true
    endRest()
    loop.resetRetries()
    void loop.request()
  }

  function forgetLastGame() {
    memory.load = freshLoad()
    findRecorder()?.forgetFailures?.()
  }

  function arm(nextWindow: CaptureWindow | undefined, nextGame: GameProcess | undefined) {
    if (hasEnded || !settings.get('clippingEnabled')) return
    if ((buffer || loop.isRunning) && gameKeyOf(nextGame) !== plannedKey) {
      forgetLastGame()
      rebuildsAsked += 1
    }
    want(nextWindow, nextGame)
  }

  function disarm() {
    wanted = false
    endRest()
    memory.forget()
    forgetLastGame()
    hook.forget()
    loop.resetRetries()
    void loop.request()
  }

  return {
    arm,
    rearmCaptureSource(nextWindow, nextGame, { gameChanged = false } = {}) {
      if (hasEnded || !settings.get('clippingEnabled')) return
      if (gameChanged) forgetLastGame()
      if (gameChanged || !isRecorded(nextWindow)) rebuildsAsked += 1
      else if (buffer) buffer.picture = { ...buffer.picture, mode: modeOf(nextWindow) }
      want(nextWindow, nextGame)
    },
    noteGameIdentified(nextWindow, nextGame) {
      const knownKey = gameKeyOf(game)
      const nextKey = gameKeyOf(nextGame)
      if (!settings.get('clippingEnabled') || !wanted || !nextKey || nextKey === knownKey) return
      if (knownKey) {
        arm(nextWindow, nextGame)
        return
      }
      const armedExecutable = buffer?.picture.windowExecutable
      const isOtherWindow =
        armedExecutable && nextGame?.executable ? !isSameProgram(armedExecutable, nextGame.executable) : false
      window = nextWindow
      game = nextGame
      const plan = planNow()
      if (plan === 'foreground' && !isOtherWindow) {
        plannedKey = nextKey // the buffer records this game already
        return
      }
      const why = isOtherWindow ? `${plan}, armed on another process window` : plan
      console.log(`[recorder] game identified after the buffer armed — re-planning its capture source (${why})`)
      rebuild()
    },
    disarm,
    reapplyMicrophone() {
      if (!wanted) return
      loop.resetRetries()
      askAdjustment()
    },
    reapplyClipSettings: askAdjustment,
    onArmedChange: armedChange.listen,
    onAdjusted: adjusted.listen,
    buffer: () => buffer,
    settledBuffer: () => (wanted && !isRebuildAsked() && !isUncertain ? buffer : undefined),
    isUncertain: () => isUncertain,
    isStarting: () => wanted && !microphoneStays && loop.isPending && (!buffer || isUncertain),
    isKeptOffByMicrophone: () => microphoneStays,
    isResting: () => resting !== undefined,
    clipLengthSeconds: () => clipLengthSeconds,
    noteCut(cutFrom) {
      if (buffer !== cutFrom) return
      rejections = 0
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
      wanted = false
      await loop.request()
    },
  }
}

import { mkdirSync } from 'node:fs'
import type { PackageSet, RecorderError, RecorderPackage, RecorderStatistics } from '../../platform/game-platform.ts'
import { gameKeyOf, isSameProgram, type CaptureWindow, type GameProcess } from './game-process.ts'
import type { CaptureMode, FindGameWindow } from './add-picture.ts'
import { ISOLATED_MICROPHONE_MASK } from './audio-tracks.ts'
import { chooseCapturePlan } from './capture-plan.ts'
import { resultOf, type BlockedReason, type CaptureResult } from './capture-result.ts'
import { CUT_TIMEOUT_MS, cutReplay } from './cut-replay.ts'
import { availableEncoders, isHardwareEncoder, type AvailableEncoder, type LoadTier } from './encoder-tuning.ts'
import { errorText } from './error-text.ts'
import { createGameMemory, encoderRefused, freshLoad } from './game-memory.ts'
import { answerOverload, createLoadPressure, describeOverload } from './load-pressure.ts'
import { prepareBuffer, type PreparedBuffer } from './prepare-buffer.ts'
import { createReconcileLoop } from './reconcile-loop.ts'
import type { RecorderSettings } from './recorder-settings.ts'

/** More than a clip needs, so that its first second is still there when it is cut. */
const EXTRA_BUFFER_SECONDS = 10
const FAILED_STOP_MS = 1_000
/** A buffer whose game has just ended is about to be disarmed; only one that is still wanted then is started anew. */
const LOST_BUFFER_MS = 5_000
const HOOK_DELIVERY_MS = 150_000
const SETTLE_MS = 30_000
const ALREADY_RUNNING = -997

export interface Microphone {
  id: string
  name: string
  isDefault: boolean
}

/** Keeps the last seconds of the game, so that a clip can begin before anyone asked for it. */
export interface RecorderService {
  /** Cuts the last moments, as many as a clip has when nothing is said. `onIssued` runs once the cut is on its way. */
  captureClip(pastDurationMs?: number, onIssued?: () => void): Promise<CaptureResult>
  arm(window: CaptureWindow | undefined, game: GameProcess | undefined): void
  /** Chooses anew what is recorded. */
  rearmCaptureSource(
    window: CaptureWindow | undefined,
    game: GameProcess | undefined,
    options?: { gameChanged?: boolean },
  ): void
  /** The game became known after the buffer was armed for it. */
  noteGameIdentified(window: CaptureWindow | undefined, game: GameProcess | undefined): void
  disarm(): void
  reapplyMicrophone(): void
  /** Why no clip can be cut now. */
  blockedReason(): BlockedReason | undefined
  isBufferArmed(): boolean
  onArmedChange(listener: (armed: boolean) => void): () => void
  /** Whether the package may be doing something else than this service believes. */
  isNativeStateUncertain(): boolean
  armedClipLengthSeconds(): number
  armedWithIsolatedMic(): boolean
  armedCaptureMode(): CaptureMode | undefined
  armedWindowExecutable(): string | undefined
  listMicrophones(): Promise<Microphone[]>
  listVideoEncoders(): Promise<AvailableEncoder[]>
  stop(): void
  /** Ends once the buffer has stopped. */
  shutdown(): Promise<void>
}

export interface RecorderServiceOptions {
  /** Missing outside the game platform. */
  packages: PackageSet | undefined
  settings: RecorderSettings
  /** Where new clips wait for the library. */
  stagingFolder: string
  findGameWindow: FindGameWindow
  /** Tries the sound tracks before the first buffer; true when it ran. */
  probeMicrophoneTracks?: (recorder: RecorderPackage) => Promise<boolean>
}

/** A buffer that runs. Each has its own record, so that late answers about an earlier one can be told apart. */
interface ArmedBuffer {
  gameKey: string | undefined
  picture: PreparedBuffer['picture']
  hookedSinceMs: number
  hasMicrophone: boolean
  hasIsolatedMicrophone: boolean
  /** The hardware encoder at work, when the software encoder could take its place. */
  leavableEncoder: string | undefined
}

const isStillStopping = (error: unknown) => {
  const { code, codeStr } = (error ?? {}) as Partial<RecorderError>
  return code === ALREADY_RUNNING || codeStr === 'AlreadyRunning'
}

export function startRecorderService(options: RecorderServiceOptions): RecorderService | undefined {
  const { packages, settings, stagingFolder, findGameWindow } = options
  const hasRecorder = packages?.recorder !== undefined
  console.log(`[recorder] startRecorderService: packages=${packages !== undefined} recorder=${hasRecorder}`)
  if (!packages) return undefined

  const loop = createReconcileLoop(bringInLine)
  const memory = createGameMemory()
  const pressure = createLoadPressure()
  const listeners = new Set<(armed: boolean) => void>()
  let recorder: RecorderPackage | undefined
  let shuttingDown: Promise<void> | undefined

  let wanted = false
  let window: CaptureWindow | undefined
  let game: GameProcess | undefined
  let rebuildsAsked = 0
  let rebuildsDone = 0

  let buffer: ArmedBuffer | undefined
  /** The game that the buffer records, or is about to. */
  let plannedKey: string | undefined
  let isUncertain = false
  let microphoneStays = false
  let hasProbed = false
  let clipLengthSeconds = settings.get('clipLengthSeconds')
  let builtAtMs = 0

  let hasDelivered = false
  let deliveryTimer: NodeJS.Timeout | undefined
  /** Since when a hook has been waited for, across a rebuild of the same game's buffer. */
  let heldHook: { gameKey: string | undefined; sinceMs: number } | undefined
  let rejections = 0

  const planNow = () =>
    chooseCapturePlan({
      window,
      game,
      mode: settings.get('captureSourceMode'),
      hookDeadKey: memory.hookDeadKey,
      foregroundRefusedKey: memory.foregroundRefusedKey,
    })
  const isRebuildAsked = () => rebuildsAsked !== rebuildsDone

  function setBuffer(next: ArmedBuffer | undefined) {
    buffer = next
    for (const listener of listeners) {
      try {
        listener(next !== undefined)
      } catch (error) {
        console.warn('[recorder] an armed-state listener failed', error)
      }
    }
  }

  // --- Bringing the buffer in line with what is wanted ---

  async function bringInLine() {
    if (!recorder) return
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
      await from.stopReplays()
      clearTimeout(deliveryTimer)
      isUncertain = false
      setBuffer(undefined)
    } catch (error) {
      isUncertain = true
      console.warn('[recorder] stopping the replay buffer failed', error)
    }
  }

  async function startBuffer(on: RecorderPackage) {
    microphoneStays = false
    if (options.probeMicrophoneTracks && !hasProbed && settings.get('recordMicrophoneAudio')) {
      hasProbed = true
      if (await options.probeMicrophoneTracks(on)) return
    }
    const plan = planNow()
    const gameKey = gameKeyOf(game)
    plannedKey = gameKey
    const { load } = memory
    const encoder = load.isRefused ? 'default' : load.isSoftware ? 'software' : 'setting'
    try {
      const request = { plan, window, game, tier: load.tier, encoder } as const
      const prepared = await prepareBuffer(on, request, { settings, findGameWindow })
      microphoneStays = prepared === 'microphone-stays'
      if (typeof prepared === 'string') return

      mkdirSync(stagingFolder, { recursive: true })
      clipLengthSeconds = settings.get('clipLengthSeconds')
      hasDelivered = false
      const replayOptions = {
        bufferSecond: clipLengthSeconds + EXTRA_BUFFER_SECONDS,
        rootFolder: stagingFolder,
        ...(prepared.hasIsolatedMicrophone && { audioTrack: ISOLATED_MICROPHONE_MASK }),
      }
      await on.startReplays(replayOptions, prepared.settings).catch((error: unknown) => {
        noteFailedStart(error, prepared, { plan, gameKey })
        throw error
      })
      noteStarted(prepared, gameKey)
    } catch (error) {
      const { code, codeStr, internalError } = (error ?? {}) as Partial<RecorderError>
      const internal = internalError instanceof Error ? internalError.message : internalError
      console.error('[recorder] arming replay buffer failed', error, { code, codeStr, internalError: internal })
    }
  }

  function noteFailedStart(
    error: unknown,
    { picture, askedEncoder }: PreparedBuffer,
    { plan, gameKey }: { plan: string; gameKey: string | undefined },
  ) {
    if (isStillStopping(error)) {
      console.log('[recorder] the previous replay buffer is still stopping — retrying the start on the same plan')
      return
    }
    if (picture.isHooked) {
      memory.hookDeadKey = gameKey
      console.warn(
        '[recorder] game capture could not start — another capture app may hold the hook; falling back to window capture',
      )
      return
    }
    const isGamesForeground = plan === 'foreground' && gameKey && settings.get('captureSourceMode') !== 'screen'
    if (isGamesForeground && memory.foregroundFailed(gameKey))
      console.warn('[recorder] the composited plan could not start twice — falling back to hooking the game process')
    if (askedEncoder && encoderRefused(memory.load))
      console.warn(
        `[recorder] the recorder refused encoder ${askedEncoder} twice — using its default for the rest of this game`,
      )
  }

  function noteStarted(prepared: PreparedBuffer, gameKey: string | undefined) {
    const { picture, hasMicrophone, hasIsolatedMicrophone, hasSoftwareEncoder } = prepared
    const { type } = prepared.settings.videoEncoderSettings
    const isSameHook = picture.isHooked && heldHook?.gameKey === gameKey
    const now = Date.now()
    const started: ArmedBuffer = {
      gameKey,
      picture,
      hookedSinceMs: isSameHook ? (heldHook?.sinceMs ?? now) : now,
      hasMicrophone,
      hasIsolatedMicrophone,
      leavableEncoder: hasSoftwareEncoder && isHardwareEncoder(type) ? type : undefined,
    }
    heldHook = undefined
    memory.foregroundWorked()
    memory.load.refusals = 0
    rejections = 0
    isUncertain = false
    loop.resetRetries()
    builtAtMs = now
    pressure.reset()
    setBuffer(started)
    watchDelivery(started)
    console.log('[recorder] replay buffer armed')
    console.log(`[recorder] capture setup: ${prepared.description}`)
  }

  // --- A hooked game that gives no picture ---

  const isHookPending = (of: ArmedBuffer) => of.picture.isHooked && !hasDelivered

  function watchDelivery(of: ArmedBuffer) {
    clearTimeout(deliveryTimer)
    if (!isHookPending(of)) return
    const dueInMs = Math.max(0, of.hookedSinceMs + HOOK_DELIVERY_MS - Date.now())
    deliveryTimer = setTimeout(() => void checkDelivery(of), dueInMs)
    deliveryTimer.unref()
  }

  async function checkDelivery(of: ArmedBuffer) {
    const applies = () => !shuttingDown && wanted && buffer === of && isHookPending(of) && !isUncertain
    if (!applies()) return
    const state = await recorder?.getReplayState().catch(() => undefined)
    if (!applies()) return
    if (state === 'active') hasDelivered = true
    else giveUpHook(of)
  }

  function giveUpHook({ gameKey }: ArmedBuffer) {
    clearTimeout(deliveryTimer)
    memory.hookDeadKey = gameKey
    console.warn(
      '[recorder] game capture never delivered — hook blocked or owned by another capture app; rebuilding on window capture',
    )
    loop.resetRetries()
    distrust()
  }

  // --- What the package tells ---

  function onDelivered() {
    hasDelivered = true
    clearTimeout(deliveryTimer)
  }

  /** A buffer that ended by itself would only be missed at the next clip. */
  async function onPackageError(...details: unknown[]) {
    console.warn('[recorder] package error', ...details)
    const before = buffer
    if (!before) return
    const state = await recorder?.getReplayState().catch(() => undefined)
    if (state === 'active' || buffer !== before || !wanted || isUncertain) return
    isUncertain = true
    loop.requestIn(LOST_BUFFER_MS)
  }

  function onStatistics(...details: unknown[]) {
    const overload = pressure.record((details.at(-1) ?? {}) as RecorderStatistics)
    if (!overload || !buffer || Date.now() - builtAtMs < SETTLE_MS) return
    const { load } = memory
    const leavableEncoder = load.isSoftware || load.isRefused ? undefined : buffer.leavableEncoder
    const description = describeOverload(overload)
    const answer = answerOverload(overload, { tier: load.tier, leavableEncoder })
    if (answer === 'disable') {
      console.warn(`[recorder] ${description} at the lightest settings — disabling replay buffer`)
      disarm()
      return
    }
    if (answer === 'software-encoder') {
      load.isSoftware = true
      console.warn(
        `[recorder] ${description} — the ${leavableEncoder} encoder is starved while the CPU is idle; rebuilding on obs_x264 (load tier ${load.tier})`,
      )
    } else {
      load.tier = (load.tier + 1) as LoadTier
      console.warn(`[recorder] ${description} — rebuilding the replay buffer lighter (load tier ${load.tier})`)
    }
    pressure.reset()
    builtAtMs = Date.now()
    rebuild()
  }

  function attach(arrived: RecorderPackage) {
    try {
      arrived.removeAllListeners()
      arrived.on('stats', onStatistics)
      arrived.on('error', onPackageError)
      arrived.on('replays-started', onDelivered)
      recorder = arrived
      console.log('[recorder] attached to the recorder package')
      void loop.request()
    } catch (error) {
      console.error('[recorder] failed to attach to the recorder package', error)
    }
  }

  function onReady(_event: unknown, name: string) {
    if (name === 'recorder' && !recorder && !shuttingDown && packages?.recorder) attach(packages.recorder)
  }

  // --- Cutting a clip ---

  function blockedReason(): BlockedReason | undefined {
    if (!settings.get('clippingEnabled')) return 'clipping-disabled'
    if (!recorder) return 'recorder-unavailable'
    // What was heard before the microphone was switched off must not reach a file either.
    const isHeard = buffer?.hasMicrophone && !settings.get('recordMicrophoneAudio')
    if (buffer && !isUncertain && !isHeard) return undefined
    return microphoneStays ? 'mic-optout-unverified' : 'buffer-disarmed'
  }

  function noteRejection(error: unknown, cutFrom: ArmedBuffer | undefined): CaptureResult {
    const rejected = { ok: false, reason: 'capture-rejected', detail: errorText(error) } as const
    if (!cutFrom || buffer !== cutFrom || !wanted) return rejected
    const { gameKey, hookedSinceMs: sinceMs } = cutFrom
    const isPending = isHookPending(cutFrom)
    const isInactive = /not\s*active/i.test(rejected.detail)
    if (isPending && Date.now() - sinceMs >= HOOK_DELIVERY_MS) {
      void checkDelivery(cutFrom)
      return rejected
    }
    if (!isInactive) rejections += 1
    if (!isInactive && rejections < 2) return rejected
    if (!isInactive && cutFrom.picture.isHooked && hasDelivered) {
      giveUpHook(cutFrom)
      return rejected
    }
    heldHook = isPending ? { gameKey, sinceMs } : undefined
    distrust()
    return rejected
  }

  async function cut(pastDurationMs: number, onIssued: (() => void) | undefined): Promise<CaptureResult> {
    const blocked = blockedReason()
    if (blocked) return { ok: false, reason: blocked }
    if (!recorder) return { ok: false, reason: 'recorder-unavailable' }
    const cutFrom = buffer
    const answer = await cutReplay(recorder, pastDurationMs, onIssued)
    if (answer.kind === 'timeout')
      return { ok: false, reason: 'capture-timeout', detail: `no file after ${CUT_TIMEOUT_MS}ms` }
    if (answer.kind === 'rejected') return noteRejection(answer.error, cutFrom)

    const result = resultOf(answer.replay)
    if (result.ok && buffer === cutFrom) {
      rejections = 0
      onDelivered()
    }
    return result
  }

  async function captureClip(pastDurationMs = clipLengthSeconds * 1000, onIssued?: () => void) {
    const result = await cut(pastDurationMs, onIssued).catch((error: unknown): CaptureResult => {
      return { ok: false, reason: 'unexpected-error', detail: errorText(error) }
    })
    if (!result.ok) {
      const { reason, detail } = result
      console.warn('[recorder] captureClip produced no clip', {
        reason,
        detail,
        armed: buffer !== undefined,
        pastDurationMs,
      })
    }
    return result
  }

  // --- What callers want ---

  function want(nextWindow: CaptureWindow | undefined, nextGame: GameProcess | undefined) {
    window = nextWindow
    game = nextGame
    wanted = true
    loop.resetRetries()
    void loop.request()
  }

  function disarm() {
    wanted = false
    memory.forget()
    heldHook = undefined
    loop.resetRetries()
    void loop.request()
  }

  async function end() {
    loop.end()
    clearTimeout(deliveryTimer)
    packages?.removeListener('ready', onReady)
    wanted = false
    await loop.request()
    recorder?.removeAllListeners()
    recorder = undefined
  }
  const shutdown = () => (shuttingDown ??= end())

  /** The running buffer, as long as nothing is about to change it. */
  const settledBuffer = () => (wanted && !isRebuildAsked() && !isUncertain ? buffer : undefined)

  if (packages.recorder) attach(packages.recorder)
  else {
    console.log('[recorder] package not ready — waiting for the ready event')
    packages.on('ready', onReady)
  }

  return {
    captureClip,
    arm(nextWindow, nextGame) {
      if (shuttingDown || !settings.get('clippingEnabled')) return
      if ((buffer || loop.isRunning) && gameKeyOf(nextGame) !== plannedKey) {
        memory.load = freshLoad()
        rebuildsAsked += 1
      }
      want(nextWindow, nextGame)
    },
    rearmCaptureSource(nextWindow, nextGame, { gameChanged = false } = {}) {
      if (shuttingDown || !settings.get('clippingEnabled')) return
      if (gameChanged) memory.load = freshLoad()
      rebuildsAsked += 1
      want(nextWindow, nextGame)
    },
    noteGameIdentified(nextWindow, nextGame) {
      if (!settings.get('clippingEnabled') || !wanted || gameKeyOf(game)) return
      const armedExecutable = buffer?.picture.windowExecutable
      const isOtherWindow =
        armedExecutable && nextGame?.executable ? !isSameProgram(armedExecutable, nextGame.executable) : false
      window = nextWindow
      game = nextGame
      const plan = planNow()
      if (plan === 'foreground' && !isOtherWindow) {
        plannedKey = gameKeyOf(game) // the buffer records this game already
        return
      }
      const why = isOtherWindow ? `${plan}, armed on another process window` : plan
      console.log(`[recorder] game identified after the buffer armed — re-planning its capture source (${why})`)
      rebuild()
    },
    disarm,
    reapplyMicrophone() {
      if (wanted) rebuild()
    },
    blockedReason,
    isBufferArmed: () => buffer !== undefined,
    onArmedChange(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    isNativeStateUncertain: () => isUncertain,
    armedClipLengthSeconds: () => clipLengthSeconds,
    armedWithIsolatedMic: () => buffer?.hasIsolatedMicrophone ?? false,
    armedCaptureMode() {
      const mode = settledBuffer()?.picture.mode
      return mode && { ...mode }
    },
    armedWindowExecutable: () => settledBuffer()?.picture.windowExecutable,
    async listMicrophones() {
      try {
        const information = await recorder?.queryInformation()
        return (information?.audio.inputDevices ?? []).map(({ id, name, isDefault }) => ({ id, name, isDefault }))
      } catch (error) {
        console.warn('[recorder] listMicrophones failed', error)
        return []
      }
    },
    async listVideoEncoders() {
      try {
        const information = await recorder?.queryInformation()
        return information ? availableEncoders(information) : []
      } catch (error) {
        console.warn('[recorder] listVideoEncoders failed', error)
        return []
      }
    },
    stop: () => void shutdown(),
    shutdown,
  }
}

import type { AudioDevice, PackageSet, RecorderPackage } from '../../platform/game-platform.ts'
import type { CaptureMode } from './add-picture.ts'
import { createBufferKeeper, type BufferKeeper, type BufferKeeperOptions } from './buffer-keeper.ts'
import { resultOf, type BlockedReason, type CaptureResult } from './capture-result.ts'
import { CUT_TIMEOUT_MS, type CutTimes, cutReplay } from './cut-replay.ts'
import { availableEncoders, type AvailableEncoder } from './encoder-tuning.ts'
import { errorText } from './error-text.ts'

/** Keeps the last seconds of the game, so that a clip can begin before anyone asked for it. */
export interface RecorderService extends Pick<
  BufferKeeper,
  | 'arm'
  | 'rearmCaptureSource'
  | 'noteGameIdentified'
  | 'disarm'
  | 'reapplyMicrophone'
  | 'reapplyClipSettings'
  | 'onArmedChange'
  | 'onAdjusted'
> {
  /** Saves the last moments as a file; up to now, and as long as a clip is by the settings, when nothing else is said. */
  captureClip(times?: Partial<CutTimes>): Promise<CaptureResult>
  /** Why no clip can be cut now. */
  blockedReason(): BlockedReason | undefined
  isBufferArmed(): boolean
  /** Whether clips can be cut in a moment, though not yet. */
  isStarting(): boolean
  /** Whether the package may be doing something else than this service believes. */
  isNativeStateUncertain(): boolean
  armedClipLengthSeconds(): number
  /** How many lines new clips have at most; 0 when they have as many as the game. */
  armedHeight(): number
  /** Whether new clips have everything in them that the player hears; false on a machine without a sound server. */
  armedWithOutput(): boolean
  armedWithIsolatedMic(): boolean
  armedCaptureMode(): CaptureMode | undefined
  armedWindowExecutable(): string | undefined
  listMicrophones(): Promise<AudioDevice[]>
  /** Undefined when the player has chosen none, or it isn't connected. */
  chosenMicrophoneName(): Promise<string | undefined>
  listVideoEncoders(): Promise<AvailableEncoder[]>
  stop(): void
  /** Ends once the buffer has stopped. */
  shutdown(): Promise<void>
}

interface RecorderServiceOptions extends Omit<BufferKeeperOptions, 'findRecorder'> {
  /** Missing outside the game platform. */
  packages: PackageSet | undefined
}

export function startRecorderService({ packages, ...options }: RecorderServiceOptions): RecorderService | undefined {
  const { settings } = options
  const hasRecorder = packages?.recorder !== undefined
  console.log(`[recorder] startRecorderService: packages=${packages !== undefined} recorder=${hasRecorder}`)
  if (!packages) return undefined

  let recorder: RecorderPackage | undefined
  let shuttingDown: Promise<void> | undefined
  const keeper = createBufferKeeper({ ...options, findRecorder: () => recorder })

  async function listMicrophones() {
    try {
      const information = await recorder?.queryInformation()
      return (information?.audio.inputDevices ?? []).map(({ id, name, isDefault }) => ({ id, name, isDefault }))
    } catch (error) {
      console.warn('[recorder] listMicrophones failed', error)
      return []
    }
  }

  function attach(arrived: RecorderPackage) {
    try {
      arrived.removeAllListeners()
      arrived.on('stats', keeper.onStatistics)
      arrived.on('error', keeper.onPackageError)
      arrived.on('replays-started', keeper.onDelivered)
      recorder = arrived
      console.log('[recorder] attached to the recorder package')
      keeper.begin()
    } catch (error) {
      console.error('[recorder] failed to attach to the recorder package', error)
    }
  }

  function onReady(_event: unknown, name: string) {
    if (name === 'recorder' && !recorder && !shuttingDown && packages?.recorder) attach(packages.recorder)
  }

  /**
   * The player has just switched the microphone off, but the buffer still holds what it heard. That must not get into a
   * clip.
   */
  const isStillHeard = () => keeper.buffer()?.sound.hasMicrophone === true && !settings.get('recordMicrophoneAudio')

  function blockedReason(): BlockedReason | undefined {
    if (!settings.get('clippingEnabled')) return 'clipping-disabled'
    if (!recorder) return 'recorder-unavailable'
    if (keeper.buffer() && !keeper.isUncertain() && !isStillHeard()) return undefined
    if (keeper.isResting()) return 'machine-too-busy'
    return keeper.isKeptOffByMicrophone() ? 'mic-optout-unverified' : 'buffer-disarmed'
  }

  async function cut(times: CutTimes): Promise<CaptureResult> {
    const blocked = blockedReason()
    if (blocked) return { ok: false, reason: blocked }
    if (!recorder) return { ok: false, reason: 'recorder-unavailable' }
    const cutFrom = keeper.buffer()
    const answer = await cutReplay(recorder, times)
    if (answer.kind === 'timeout')
      return { ok: false, reason: 'capture-timeout', detail: `no file after ${CUT_TIMEOUT_MS}ms` }
    if (answer.kind === 'rejected') {
      const detail = errorText(answer.error)
      keeper.noteRejectedCut(cutFrom, detail)
      return { ok: false, reason: 'capture-rejected', detail }
    }
    const result = resultOf(answer.replay)
    if (result.ok) keeper.noteCut(cutFrom)
    return result
  }

  async function captureClip({
    pastDurationMs = keeper.clipLengthSeconds() * 1000,
    endedAgoMs = 0,
  }: Partial<CutTimes> = {}) {
    const result = await cut({ pastDurationMs, endedAgoMs }).catch((error: unknown): CaptureResult => {
      return { ok: false, reason: 'unexpected-error', detail: errorText(error) }
    })
    if (!result.ok) {
      const { reason, detail } = result
      console.warn('[recorder] captureClip produced no clip', {
        reason,
        detail,
        armed: keeper.buffer() !== undefined,
        pastDurationMs,
      })
    }
    return result
  }

  async function end() {
    packages?.removeListener('ready', onReady)
    await keeper.end()
    recorder?.removeAllListeners()
    recorder = undefined
  }
  const shutdown = () => (shuttingDown ??= end())

  if (packages.recorder) attach(packages.recorder)
  else {
    console.log('[recorder] package not ready — waiting for the ready event')
    packages.on('ready', onReady)
  }

  return {
    captureClip,
    arm: keeper.arm,
    rearmCaptureSource: keeper.rearmCaptureSource,
    noteGameIdentified: keeper.noteGameIdentified,
    disarm: keeper.disarm,
    reapplyMicrophone: keeper.reapplyMicrophone,
    reapplyClipSettings: keeper.reapplyClipSettings,
    onArmedChange: keeper.onArmedChange,
    onAdjusted: keeper.onAdjusted,
    blockedReason,
    isBufferArmed: () => keeper.buffer() !== undefined,
    isStarting: () => keeper.isStarting() || isStillHeard(),
    isNativeStateUncertain: keeper.isUncertain,
    armedClipLengthSeconds: keeper.clipLengthSeconds,
    armedHeight: () => keeper.buffer()?.maxHeight ?? 0,
    armedWithOutput: () => keeper.buffer()?.sound.hasOutput ?? false,
    armedWithIsolatedMic: () => keeper.buffer()?.sound.hasIsolatedMicrophone ?? false,
    armedCaptureMode() {
      const mode = keeper.settledBuffer()?.picture.mode
      return mode && { ...mode }
    },
    armedWindowExecutable: () => keeper.settledBuffer()?.picture.windowExecutable,
    listMicrophones,
    async chosenMicrophoneName() {
      const chosen = settings.get('microphoneDeviceId')
      return chosen ? (await listMicrophones()).find(({ id }) => id === chosen)?.name : undefined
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

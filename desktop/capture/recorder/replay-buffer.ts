import { accessSync, mkdirSync } from 'node:fs'
import { parse } from 'node:path'
import { createNews, type Listen } from '../../../shared/news.ts'
import type { RecorderError, RecorderPackage } from '../../platform/game-platform.ts'
import { gameKeyOf, type CaptureWindow, type GameProcess } from '../following/game-process.ts'
import type { FindGameWindow } from './add-picture.ts'
import { ISOLATED_MICROPHONE_MASK } from './audio-tracks.ts'
import { type CapturePlan, chooseCapturePlan } from './capture-plan.ts'
import { isHardwareEncoder } from './encoder-tuning.ts'
import { learnFromFailedStart } from './failed-start.ts'
import type { GameMemory } from './game-memory.ts'
import type { HookWatch } from './hook-watch.ts'
import { prepareBuffer, type PreparedBuffer } from './prepare-buffer.ts'
import type { RecorderSettings } from './recorder-settings.ts'

/** The buffer holds this much more than a clip needs, so that a clip's first second is still there when it is cut. */
const EXTRA_BUFFER_SECONDS = 10

/** What the player sees, and the game that runs, as far as either is known. */
export interface CaptureTarget {
  window: CaptureWindow | undefined
  game: GameProcess | undefined
}

/** A buffer that runs. Each has its own record, so that late answers about an earlier one can be told apart. */
export interface ArmedBuffer {
  gameKey: string | undefined
  picture: PreparedBuffer['picture']
  sound: PreparedBuffer['sound']
  /** How many lines its pictures have at most; 0 when they have as many as the game. */
  maxHeight: number
  /** The hardware encoder at work, when the software encoder could take its place. */
  leavableEncoder: string | undefined
}

/** The recorder package's buffer of the last seconds: starts it, changes its settings, stops it. */
export interface ReplayBuffer {
  /** The one that runs. */
  buffer(): ArmedBuffer | undefined
  /** Whether the package may be doing something else than `buffer` says. The next stop or start settles it. */
  isUncertain(): boolean
  distrust(): void
  clipLengthSeconds(): number
  /** How a new buffer would take its picture. */
  planFor(target: CaptureTarget): CapturePlan

  /** A failure is logged, and remembered for the game's next start. */
  start(recorder: RecorderPackage, target: CaptureTarget): Promise<'started' | 'failed' | 'microphone-stays'>
  /** Has the running buffer go on with the settings of now. "refused" when only a new buffer can have them. */
  adjust(recorder: RecorderPackage, target: CaptureTarget): Promise<'adjusted' | 'refused' | 'no-picture'>
  /** The buffer still runs, and is uncertain, when this fails. */
  stop(recorder: RecorderPackage): Promise<void>

  onArmedChange: Listen<boolean>
  /** The running buffer goes on with other settings. */
  onAdjusted: Listen<void>
}

export interface ReplayBufferOptions {
  settings: RecorderSettings
  /** Where new clips wait for the library. */
  stagingFolder: string
  /** Where they wait while the drive of that folder is away. */
  spareFolder: string
  findGameWindow: FindGameWindow
  /** The buffer is about to be lost: whoever still wants something of it must cut it now. */
  beforeStop?: (() => void) | undefined
  memory: GameMemory
  hook: HookWatch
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

function logFailedStart(error: unknown) {
  const { code, codeStr, internalError } = (error ?? {}) as Partial<RecorderError>
  const internal = internalError instanceof Error ? internalError.message : internalError
  console.error('[recorder] arming replay buffer failed', error, { code, codeStr, internalError: internal })
}

export function createReplayBuffer(options: ReplayBufferOptions): ReplayBuffer {
  const { settings, stagingFolder, spareFolder, findGameWindow, beforeStop, memory, hook } = options
  const armedChange = createNews<boolean>(warnOfListener)
  const adjusted = createNews(warnOfListener)
  let buffer: ArmedBuffer | undefined
  let isUncertain = false
  let clipLengthSeconds = settings.get('clipLengthSeconds')

  function setBuffer(next: ArmedBuffer | undefined) {
    buffer = next
    isUncertain = false
    armedChange.tell(next !== undefined)
  }

  const planFor = (target: CaptureTarget) =>
    chooseCapturePlan({
      ...target,
      mode: settings.get('captureSourceMode'),
      hookDeadKey: memory.hookDeadKey,
      foregroundRefusedKey: memory.foregroundRefusedKey,
    })

  function prepare(recorder: RecorderPackage, target: CaptureTarget, plan: CapturePlan) {
    const { load } = memory
    const encoder = load.isRefused ? 'default' : load.isSoftware ? 'software' : 'setting'
    return prepareBuffer(recorder, { ...target, plan, tier: load.tier, encoder }, { settings, findGameWindow })
  }

  function lengthAndSound({ sound }: PreparedBuffer) {
    clipLengthSeconds = settings.get('clipLengthSeconds')
    return {
      bufferSecond: clipLengthSeconds + EXTRA_BUFFER_SECONDS,
      ...(sound.hasIsolatedMicrophone && { audioTrack: ISOLATED_MICROPHONE_MASK }),
    }
  }

  function makeStagingFolder() {
    try {
      accessSync(parse(stagingFolder).root) // see `makeFolder`
      mkdirSync(stagingFolder, { recursive: true })
      return stagingFolder
    } catch (error) {
      console.warn('[recorder] new clips wait beside the settings', error)
      mkdirSync(spareFolder, { recursive: true })
      return spareFolder
    }
  }

  function noteStarted(prepared: PreparedBuffer, gameKey: string | undefined) {
    const { picture, description } = prepared
    memory.foregroundWorked()
    memory.load.refusals = 0
    setBuffer({ gameKey, picture, ...whatRecords(prepared) })
    hook.started(gameKey, picture.isHooked)
    console.log('[recorder] replay buffer armed')
    console.log(`[recorder] capture setup: ${description}`)
  }

  return {
    buffer: () => buffer,
    isUncertain: () => isUncertain,
    distrust() {
      isUncertain = true
    },
    clipLengthSeconds: () => clipLengthSeconds,
    planFor,

    async start(recorder, target) {
      const plan = planFor(target)
      const gameKey = gameKeyOf(target.game)
      try {
        const prepared = await prepare(recorder, target, plan)
        if (prepared === 'no-picture') return 'failed'
        if (prepared === 'microphone-stays') return prepared

        const rootFolder = makeStagingFolder()
        hook.expect()
        const replayOptions = { ...lengthAndSound(prepared), rootFolder, spareFolder }
        await recorder.startReplays(replayOptions, prepared.settings).catch((error: unknown) => {
          const mode = settings.get('captureSourceMode')
          learnFromFailedStart(memory, error, { prepared, plan, gameKey, mode })
          throw error
        })
        noteStarted(prepared, gameKey)
        return 'started'
      } catch (error) {
        logFailedStart(error)
        return 'failed'
      }
    },

    async adjust(recorder, target) {
      const adjustedBuffer = buffer
      if (!adjustedBuffer || !recorder.adjustReplays) return 'refused'
      try {
        const prepared = await prepare(recorder, target, planFor(target))
        if (prepared === 'no-picture') return prepared
        if (prepared === 'microphone-stays') return 'refused'
        await recorder.adjustReplays(lengthAndSound(prepared), prepared.settings)
        Object.assign(adjustedBuffer, whatRecords(prepared))
        adjusted.tell()
        console.log(`[recorder] capture setup: ${prepared.description}`)
        return 'adjusted'
      } catch (error) {
        console.warn('[recorder] the running buffer did not take other settings', error)
        return 'refused'
      }
    },

    async stop(recorder) {
      if (!buffer) return
      try {
        beforeStop?.()
        isUncertain = true // the package refuses cuts from here on
        await recorder.stopReplays()
        hook.stopped()
        setBuffer(undefined)
      } catch (error) {
        isUncertain = true
        console.warn('[recorder] stopping the replay buffer failed', error)
      }
    },

    onArmedChange: armedChange.listen,
    onAdjusted: adjusted.listen,
  }
}

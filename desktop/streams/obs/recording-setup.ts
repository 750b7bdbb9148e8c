import type {
  ObsEncoderSwitch,
  ObsHealthWarning,
  ObsRecordEncoder,
  StreamCaptureSettings,
} from '../../../shared/bridge/obs.ts'
import { messageOf } from '../../../shared/message-of.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import type { ObsClient } from './obs-client.ts'
import type { ObsStatusBoard } from './obs-status.ts'

const LOW_DISK_MB = 20 * 1024

/** How OBS is set up to record, as seen by one connection. */
export interface RecordingSetup {
  /** To be called when another profile was chosen in OBS: all settings are checked again. */
  profileChanged(): void
  /** Warns, once each, of what would hurt the stream or lose its recording. */
  check(): Promise<void>
  useStreamEncoder(): Promise<Omit<ObsEncoderSwitch, 'status'>>
}

interface RecordingSetupOptions {
  client: ObsClient
  status: ObsStatusBoard
  settings: () => StreamCaptureSettings
  warn: (warning: ObsHealthWarning) => void
  texts: () => Pick<SystemTexts, 'obsWarnings'>
}

/** OBS keeps the settings of its simple and its advanced output side by side; one of the two counts. */
type OutputMode = 'AdvOut' | 'SimpleOutput'

/** Ignores failures: older versions of OBS don't know all requests, and that is no reason for a warning. */
const quietly = (look: Promise<unknown>) => look.then(undefined, () => undefined)

export function createRecordingSetup({ client, status, settings, warn, texts }: RecordingSetupOptions): RecordingSetup {
  const warned = new Set<ObsHealthWarning['kind']>()

  function warnOnce(warning: ObsHealthWarning) {
    if (warned.has(warning.kind)) return
    warned.add(warning.kind)
    warn(warning)
  }

  async function parameter(parameterCategory: string, parameterName: string) {
    const answer = await client.call('GetProfileParameter', { parameterCategory, parameterName })
    return answer.parameterValue ?? answer.defaultParameterValue
  }

  const outputMode = async (): Promise<OutputMode> =>
    (await parameter('Output', 'Mode')) === 'Advanced' ? 'AdvOut' : 'SimpleOutput'

  async function encoderOf(mode: OutputMode): Promise<Exclude<ObsRecordEncoder, 'restart-pending'>> {
    if (mode === 'SimpleOutput') {
      const quality = await parameter('SimpleOutput', 'RecQuality')
      return !quality || quality === 'Stream' ? 'shared' : 'separate'
    }
    if ((await parameter('AdvOut', 'RecType')) === 'FFmpeg') return 'custom'
    const encoder = await parameter('AdvOut', 'RecEncoder')
    return !encoder || encoder === 'none' ? 'shared' : 'separate'
  }

  /** After a switch OBS goes on with the old encoder until it starts anew, whatever its profile says. */
  async function lookAtEncoder(mode: OutputMode) {
    if (status.current.recordEncoder === 'restart-pending') return 'restart-pending'
    const recordEncoder = await encoderOf(mode)
    if (client.isOpen) status.change({ recordEncoder })
    return recordEncoder
  }

  async function checkDisk() {
    const { availableDiskSpace: freeMb } = await client.call('GetStats')
    status.change({ recordDiskFreeMb: freeMb })
    if (freeMb >= LOW_DISK_MB) return
    const size = `${Math.max(1, Math.round(freeMb / 1024))}`
    warnOnce({ kind: 'low-disk', freeMb, message: texts().obsWarnings.lowDisk.replace('{size}', size) })
  }

  async function checkFormat() {
    const mode = await outputMode()
    const format = await parameter(mode, 'RecFormat2')
    if (format === 'mp4') warnOnce({ kind: 'plain-mp4', format, message: texts().obsWarnings.plainMp4 })
    const encoder = await lookAtEncoder(mode)
    const { captureEnabled, startRecordOnLive } = settings()
    if (!status.current.recording && !(captureEnabled && startRecordOnLive)) return
    if (encoder === 'separate') warnOnce({ kind: 'separate-encoder', message: texts().obsWarnings.separateEncoder })
    if (encoder === 'custom') warnOnce({ kind: 'separate-encoder', message: texts().obsWarnings.customOutput })
  }

  async function lookAgain() {
    warned.clear()
    status.change({ recordEncoder: undefined })
    await lookAtEncoder(await outputMode())
  }

  async function useStreamEncoder() {
    if (!client.isOpen) return { ok: false, reason: 'not-connected' } as const
    // OBS locks these settings while an output runs.
    if (status.current.streaming || status.current.recording) return { ok: false, reason: 'live' } as const
    try {
      const mode = await outputMode()
      const encoder = await encoderOf(mode)
      if (encoder === 'custom') return { ok: false, reason: 'custom' } as const
      if (encoder === 'shared') {
        status.change({ recordEncoder: 'shared' })
        return { ok: true }
      }
      const [parameterName, parameterValue] = mode === 'AdvOut' ? ['RecEncoder', 'none'] : ['RecQuality', 'Stream']
      await client.call('SetProfileParameter', { parameterCategory: mode, parameterName, parameterValue })
      console.log(`[obs] switched the recording to the stream encoder (${mode}.${parameterName})`)
      warned.add('separate-encoder')
      status.change({ recordEncoder: 'restart-pending' })
      return { ok: true }
    } catch (error) {
      if (!client.isOpen) return { ok: false, reason: 'not-connected' } as const
      console.warn(`[obs] switching the recording encoder failed: ${messageOf(error)}`)
      return { ok: false, reason: 'failed' } as const
    }
  }

  void quietly(lookAgain())

  return {
    profileChanged: () => void quietly(lookAgain()),
    check: async () => void (await Promise.all([quietly(checkDisk()), quietly(checkFormat())])),
    useStreamEncoder,
  }
}

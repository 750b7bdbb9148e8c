const RECORDING_TIMEOUT_MS = 15_000

interface Recording {
  kind: 'keys' | 'pad'
  onTimeout: () => void
  /** However it ends. */
  onEnd?: () => void
}

/** The player shows one new hotkey at a time, with keys or with a controller. No hotkey fires meanwhile. */
export interface RecordingSlot {
  /** Ends whatever was being recorded. */
  begin(recording: Recording): void
  end(): void
  isRecording(kind?: Recording['kind']): boolean
}

export function createRecordingSlot(): RecordingSlot {
  let current: Recording | undefined
  let timer: NodeJS.Timeout | undefined

  function end() {
    clearTimeout(timer)
    const ended = current
    current = undefined
    ended?.onEnd?.()
  }

  return {
    begin(recording) {
      end()
      current = recording
      timer = setTimeout(() => {
        end()
        recording.onTimeout()
      }, RECORDING_TIMEOUT_MS)
    },
    end,
    isRecording: (kind) => current !== undefined && (kind === undefined || current.kind === kind),
  }
}

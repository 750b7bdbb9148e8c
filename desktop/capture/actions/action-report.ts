/*
 * Turns the outcome of a capture into one record with its action, source, trigger and game. Each
 * call of the returned function begins a report with a flag of its own, so a caller may reach both
 * `saved` and `failed`, and just the first is recorded.
 */
import type { CaptureAction } from '../../../shared/bridge/shell.ts'
import type { HotkeyInput } from '../input/hotkeys.ts'

/** What set off a capture. */
export type CaptureTrigger = HotkeyInput | { input: 'voice' }

export type CaptureSource = 'clip_hotkey' | 'snip_hotkey' | 'quick_snip_hotkey' | 'auto_capture'

const actionOf = (source: CaptureSource) =>
  source === 'auto_capture' ? 'auto_clip' : source === 'clip_hotkey' ? 'clip' : 'snip'

export interface ActionReport {
  saved(details?: Readonly<Record<string, unknown>>): void
  failed(reason: string): void
}

/** Counts one run of a capture action: the first outcome is the one that counts. */
export type StartReport = (source: CaptureSource, trigger?: CaptureTrigger) => ActionReport

export function createActionReports(options: {
  record: (action: CaptureAction) => void
  gameName: () => string | undefined
}): StartReport {
  return (source, trigger) => {
    let isReported = false
    function report(outcome: Readonly<Record<string, unknown>>) {
      if (isReported) return
      isReported = true
      const game = options.gameName()
      // Later spreads win, so the trigger's `input` replaces a detail of that name. Without a game
      // name the `game` key is left out.
      options.record({ action: actionOf(source), source, ...outcome, ...trigger, ...(game && { game }) })
    }
    return {
      saved: (details) => report({ outcome: 'saved', ...details }),
      failed: (failureReason) => report({ outcome: 'failed', failureReason }),
    }
  }
}

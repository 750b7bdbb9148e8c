import type { HotkeyAction } from '../../shared/bridge/hotkeys.ts'
import { createHotkeyHandlers } from '../capture/input/hotkey-handlers.ts'
import { createHotkeys, type HotkeyInput } from '../capture/input/hotkeys.ts'
import { createInputReader } from '../capture/input/input-reader.ts'
import { createKeyHook } from '../platform/key-hook.ts'
import type { SidecarProgram } from '../platform/sidecar-process.ts'
import type { Host } from './host.ts'

interface HotkeysOptions {
  /** Finds the program that reads controllers. */
  locateReader: () => SidecarProgram
  onAction: (action: HotkeyAction, used: HotkeyInput) => void
}

/** The keys and controller buttons that capture. */
export function createHotkeysPart({ runtime, settings, texts, captureActions }: Host, options: HotkeysOptions) {
  const { bridge } = runtime
  const padMonitor = createInputReader({ locate: options.locateReader })
  const hotkeys = createHotkeys({
    hook: createKeyHook(),
    reader: padMonitor,
    settings,
    texts,
    bridge,
    report: captureActions.record,
    onAction: options.onAction,
  })

  function start() {
    padMonitor.start()
    void hotkeys.start()
  }

  return {
    setInGame: hotkeys.setInGame,
    labelsOf: hotkeys.labelsOf,
    start,
    stops: { hotkeys: hotkeys.stop, padMonitor: padMonitor.stopAndWait },
    handlers: { hotkeys: createHotkeyHandlers({ hotkeys, bridge }) },
  }
}

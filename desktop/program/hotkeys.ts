import type { HotkeyAction } from '../../shared/bridge/hotkeys.ts'
import { createNews } from '../../shared/news.ts'
import { createHotkeyHandlers } from '../capture/input/hotkey-handlers.ts'
import { createHotkeys, type HotkeyInput } from '../capture/input/hotkeys.ts'
import { createInputReader } from '../capture/input/input-reader.ts'
import { createKeyHook } from '../platform/key-hook.ts'
import type { SidecarProgram } from '../platform/sidecar-process.ts'
import type { Host } from './host.ts'

/** The keys and controller buttons that capture. */
export function createHotkeysPart(
  { runtime, settings, texts, captureActions }: Host,
  /** Finds the program that reads controllers. */
  locateReader: () => SidecarProgram,
) {
  const { bridge } = runtime
  const pressed = createNews<{ action: HotkeyAction; used: HotkeyInput }>()
  const padMonitor = createInputReader({ locate: locateReader })
  const hotkeys = createHotkeys({
    hook: createKeyHook(),
    reader: padMonitor,
    settings,
    texts,
    bridge,
    report: captureActions.record,
    onAction: (action, used) => pressed.tell({ action, used }),
  })

  function start() {
    padMonitor.start()
    void hotkeys.start()
  }

  return {
    onPressed: pressed.listen,
    setInGame: hotkeys.setInGame,
    setGameInView: hotkeys.keys.setGameInView,
    labelsOf: hotkeys.labelsOf,
    start,
    stops: { hotkeys: hotkeys.stop, padMonitor: padMonitor.stopAndWait },
    handlers: { hotkeys: createHotkeyHandlers({ hotkeys, bridge }) },
  }
}

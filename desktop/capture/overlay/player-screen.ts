import type { WindowInfo } from '../../platform/sidecar-protocol.ts'
import type { Display, Windows } from '../../runtime/runtime.ts'
import { mainScreen } from '../../runtime/windows/places.ts'

/** Where the window is that the player looks at. */
export type FindPlayer = () => Promise<Pick<WindowInfo, 'windowMonitorDevice'> | undefined>

/** The screen that the player looks at, else the main one. */
export async function playerScreen(
  windows: Pick<Windows, 'displays'>,
  findPlayer: FindPlayer,
): Promise<Display | undefined> {
  const [displays, player] = await Promise.all([windows.displays(), findPlayer().catch(() => undefined)])
  return displays.find(({ name }) => name === player?.windowMonitorDevice) ?? mainScreen(displays)
}

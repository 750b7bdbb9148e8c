/*
 * Waits for a panel on the session bus, then shows the icon there and registers it again whenever
 * the panel restarts. The place and its tray share one connection, so closing either ends both.
 * The bus library is loaded only if the desktop names a bus.
 */
import type { Message, MessageBus } from 'dbus-native'
import { setTimeout as delay } from 'node:timers/promises'
import type { TrayMenuItem } from '../runtime.ts'
import type { TrayPlace } from './tray.ts'

const PANEL = 'org.kde.StatusNotifierWatcher'
const ANSWER_MS = 1000
const LOOK_AGAIN_MS = 500

const warn = (error: unknown) => console.warn('[tray] the desktop takes no icon', error)

/** The place for icons on a Linux desktop's panel; undefined when this desktop has none, or not in time. */
export async function findTrayPlace(patienceMs: number): Promise<TrayPlace | undefined> {
  if (!process.env['DBUS_SESSION_BUS_ADDRESS']) return undefined
  const { sessionBus } = await import('dbus-native')
  const { showTrayItem, tellPanel } = await import('./tray-item.ts')
  let bus: MessageBus
  try {
    bus = sessionBus()
  } catch (error) {
    warn(error) // some desktops have a bus with the address "disabled:"
    return undefined
  }
  // An error event that nobody listens to would end the process.
  bus.connection.on('error', warn)

  const hasPanel = () => {
    const question = { member: 'NameHasOwner', signature: 's', body: [PANEL] }
    return bus.invokeDbus<boolean>(question, { timeout: ANSWER_MS }).catch(() => false)
  }
  const giveUpAt = performance.now() + patienceMs
  // Asks at least once, even without patience. With 1200 ms and quick answers it asks at about 0,
  // 500, 1000 and 1500 ms, then gives up.
  while (!(await hasPanel())) {
    if (performance.now() >= giveUpAt) {
      void bus.close()
      return undefined
    }
    await delay(LOOK_AGAIN_MS)
  }

  return {
    createTray(options) {
      let items: readonly TrayMenuItem[] = []
      const showing = showTrayItem(bus, options)
      // Reads the items only once the icon is shown, so a menu that was set earlier isn't lost.
      showing.then((menu) => menu.setItems(items)).catch(warn)
      onPanelStart(bus, () => void tellPanel(bus).catch(warn))
      return {
        setMenu(newItems) {
          items = newItems
          // A failure to show the icon has already been reported above.
          void showing.then((menu) => menu.setItems(items)).catch(() => {})
        },
        destroy: () => void bus.close(),
      }
    },
    close: () => void bus.close(),
  }
}

function onPanelStart(bus: MessageBus, listener: () => void) {
  bus.connection.on('message', ({ member, body: [name, , owner] = [] }: Message) => {
    // An empty new owner means that the panel has stopped.
    if (member === 'NameOwnerChanged' && name === PANEL && owner !== '') listener()
  })
  bus.addMatch(`type='signal',member='NameOwnerChanged',arg0='${PANEL}'`).catch(warn)
}

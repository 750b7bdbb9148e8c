import type { TrayMenuItem } from '../runtime.ts'
import type { TrayPlace } from './tray.ts'

const WATCHER = 'org.kde.StatusNotifierWatcher'
const ANSWER_MS = 1000

/** The place for icons on a Linux desktop's panel; undefined when this desktop has none. */
export async function findTrayPlace(): Promise<TrayPlace | undefined> {
  if (!process.env['DBUS_SESSION_BUS_ADDRESS']) return undefined
  const { sessionBus } = await import('dbus-next')
  const { callOnBus } = await import('./bus-call.ts')
  const { showTrayItem } = await import('./tray-item.ts')
  const bus = sessionBus()
  const asked = callOnBus(bus, {
    destination: 'org.freedesktop.DBus',
    path: '/org/freedesktop/DBus',
    interface: 'org.freedesktop.DBus',
    member: 'NameHasOwner',
    signature: 's',
    body: [WATCHER],
  })
  const isThere = await new Promise<boolean>((resolve) => {
    asked.then(
      ([answer]) => resolve(answer === true),
      () => resolve(false),
    )
    bus.on('error', () => resolve(false))
    setTimeout(resolve, ANSWER_MS, false).unref()
  })
  if (!isThere) {
    bus.disconnect()
    return undefined
  }

  return {
    createTray(options) {
      let items: readonly TrayMenuItem[] = []
      const showing = showTrayItem(bus, options)
      showing
        .then((menu) => menu.setItems(items))
        .catch((error: unknown) => console.warn('[tray] the desktop takes no icon', error))
      return {
        setMenu(newItems) {
          items = newItems
          void showing.then((menu) => menu.setItems(items)).catch(() => {})
        },
        destroy: () => bus.disconnect(),
      }
    },
    close: () => bus.disconnect(),
  }
}
